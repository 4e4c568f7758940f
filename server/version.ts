/** A new value makes every device drop its stored rows and load them again. */
export const SERVER_VERSION = '2.29.0.0';
