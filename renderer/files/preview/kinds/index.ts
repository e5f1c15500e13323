import type { PreviewFile } from "../../preview-file.ts"
import { html } from "./html/index.ts"
import { image } from "./image/index.ts"
import type { PreviewKind } from "./kind.ts"
import { markdown } from "./markdown/index.ts"
import { media } from "./media.ts"
import { office } from "./office.ts"
import { pdf } from "./pdf/index.ts"
import { spreadsheet } from "./spreadsheet/index.ts"
import { text } from "./text.ts"

/** The first kind that accepts a file shows it. */
const kinds = [image, pdf, spreadsheet, html, markdown, media, office, text]

export const previewKindOf = (file: PreviewFile): PreviewKind =>
  kinds.find(kind => kind.accepts(file)) ?? text
