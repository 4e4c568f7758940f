/** Where a browser keeps the identifier of this installation. */
export const DEVICE = 'zbo-stored-deviceuuid-v2';
