import { dreamsOverview } from "../features/memory/dreams-overview.ts"
import { card } from "./card.ts"
import { html } from "./html.ts"

/** Renders the default agent's diary, MEMORY.md and signals. */
export function renderDreams() {
  const { status, diary, memory, signals } = dreamsOverview()
  const remembered = memory.trim()
  return html`
    <h1>Dreams ${status.enabled ? html`<span class="badge ok">On</span>` : html`<span class="badge">Off</span>`}</h1>
    <p class="lead">What your agent remembers, and what it made of it at night.</p>
    <h2>Diary</h2>
    ${card(readableEntriesIn(diary).map(entry), "No entry yet.")}
    <h2>Memory</h2>
    ${card(remembered ? [html`<li class="text">${remembered}</li>`] : [], "Nothing is kept for good yet.")}
    <h2>Signals <small>${signals.length}</small></h2>
    ${status.storeError && html`<p class="fault">${status.storeError}</p>`}
    ${card(signals.map(signalRow), "No signals yet.")}`
}

/**
 * Splits the diary into the texts to show: without its title and its comments, and with what the user has written above
 * the first entry. `entriesIn` in `diary.ts` returns the entries for editing.
 */
const readableEntriesIn = (diary: string) =>
  diary
    .replace(/<!--.*?-->/gs, "")
    .replace(/^\s*# .*/, "")
    .split(/^\s*-{3,}\s*$/m)
    .map(text => text.trim())
    .filter(Boolean)

function entry(text: string) {
  const date = /^\*([^*\n]+)\*$/m.exec(text)
  const rest = date ? text.replace(date[0], "").trim() : text
  return html`<li><div>${date && html`<small>${date[1]}</small>`}<div class="text">${rest}</div></div></li>`
}

type Signal = ReturnType<typeof dreamsOverview>["signals"][number]

const signalRow = ({ path, startLine, snippet, totalSignalCount }: Signal) => html`
  <li>
    <div><small>${path}:${startLine}</small><br />${snippet}</div>
    <span class="badge">${totalSignalCount}</span>
  </li>`
