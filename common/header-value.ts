/**
 * Whether a text, such as an API key, has no character above U+00FF, which an HTTP header can't contain. A key that was
 * copied from where it is shown abbreviated, as "sk-ab…yz", has one.
 */
export const isHeaderValue = (text: string): boolean => !/[\u0100-\uffff]/.test(text)
