/** Aligns the heading with the text, whether there is a scroll bar or not. */
export const column = "[scrollbar-gutter:stable_both-edges]"

export const noteWidth = "mx-auto w-full max-w-[728px] px-[24px]"
