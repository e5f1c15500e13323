/** Reserves a scroll bar's width on both sides, which aligns the heading with the text whether there is one or not. */
export const evenGutters = "[scrollbar-gutter:stable_both-edges]"

export const noteWidth = "mx-auto w-full max-w-[728px] px-[24px]"
