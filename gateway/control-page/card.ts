import { html } from "./html.ts"

/** Renders rows in one frame, or a sentence if there are none. */
export const card = (rows: unknown[], whenEmpty: string) =>
  rows.length ? html`<ul class="card">${rows}</ul>` : html`<p class="card note">${whenEmpty}</p>`
