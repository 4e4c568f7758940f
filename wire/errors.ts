/** The values of `errorcode` in the server's answers. */
export const ErrorCode = {
    Success: 0,
    Generic: 1,
    NotAuthorized: 2,
    NotFound: 3,
    NotConnected: 4,
    InvalidParameters: 5,
    UnknownEntry: 6,
    Database: 7,
    AlreadyExists: 8,
    Invalid: 9,
    Expired: 10,
    Unapplicable: 11,
    Certificate: 12,
} as const;

export type ErrorCode = (typeof ErrorCode)[keyof typeof ErrorCode];
