/** Joins class names and leaves out what a condition turned off. */
export const cx = (...names: (string | false | null | undefined)[]) => names.filter(Boolean).join(" ")
