/** A drawing, as text: `import art from '@icons/star.svg' with { loader: 'text' }`. */
declare module '*.svg' {
    const art: string;
    export default art;
}
