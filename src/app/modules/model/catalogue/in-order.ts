/** The members of a list in the places that somebody gave them. */
export const inOrder = <T extends { readonly sort: number }>(list: readonly T[]): T[] =>
    [...list].sort((one, other) => one.sort - other.sort);
