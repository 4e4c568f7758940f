/** How many lines of a device's log the server takes at once, and so the device keeps while it can't be reached. */
export const MOST_LOG_LINES = 2000;
