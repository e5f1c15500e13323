/** Keys travel in a header. One that was copied where it is shown shortened ("sk-ab…yz") doesn't fit into it. */
export const fitsHeader = (text: string): boolean => !/[\u0100-\uffff]/.test(text)
