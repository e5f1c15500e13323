/*
 * Gathers the English texts, loaded eagerly and keyed by file path.
 */
import extra from "./extra/en.json"

export const files = import.meta.glob("./en/*.json", { eager: true, import: "default" })
export { extra }
