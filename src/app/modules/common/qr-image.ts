import { toString } from 'qrcode';

/** A code as a finished image, so that it also stands on paper. */
export function qrImage(text: string): string {
    let drawing = '';
    // Drawings are ready at once.
    toString(text, { type: 'svg', errorCorrectionLevel: 'H', margin: 0 }, (error, svg) => {
        if (error) throw error;
        drawing = svg;
    });
    return `data:image/svg+xml,${encodeURIComponent(drawing)}`;
}
