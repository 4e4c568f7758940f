/** The option of a venue that lists what its papers said of it before, the oldest first. Only the server writes it. */
export const FORMER_ISSUERS = 'formerIssuers';

/** What papers say of the venue that issues them. */
export interface Issuer {
    readonly name: string | null;
    readonly business: string | null;
    readonly taxid: string | null;
    readonly phone: string | null;
    readonly address: string | null;
    readonly fiscal: string | null;
    /** Null where none is printed. */
    readonly logo: string | null;
}

/** It held until this server time. The logo is a stored file's name. */
export interface FormerIssuer extends Issuer {
    readonly until: string;
}
