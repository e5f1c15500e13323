/** Joins class names, without those that a condition has turned off. */
export const cx = (...names: (string | false | null | undefined)[]) => names.filter(Boolean).join(" ")
