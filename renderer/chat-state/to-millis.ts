/** Converts a timestamp in seconds or milliseconds. */
export const toMillis = (timestamp: number): number => (timestamp < 1e12 ? timestamp * 1000 : timestamp)
