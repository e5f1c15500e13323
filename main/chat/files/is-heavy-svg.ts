import { isSvgTooLarge } from "../../../common/svg-size.ts"

/** Like `isSvgTooLarge`, for bytes. Works with any encoding: in UTF-16, each character of the markup has a zero. */
export const isHeavySvg = (bytes: Buffer) => isSvgTooLarge(bytes.toString("latin1").replaceAll("\0", ""))
