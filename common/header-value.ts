/**
 * Whether a text, such as an API key, can be sent in an HTTP header. A key that was copied from where it is shown
 * abbreviated, as "sk-ab…yz", can't.
 */
export const isHeaderValue = (text: string): boolean => !/[\u0100-\uffff]/.test(text)
