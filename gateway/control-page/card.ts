import { html } from "./html.ts"

/** Rows in one frame, or a sentence when there are none. */
export const card = (rows: unknown[], whenEmpty: string) =>
  rows.length ? html`<ul class="card">${rows}</ul>` : html`<p class="card note">${whenEmpty}</p>`
