/*
 * Gathers the Japanese texts, loaded eagerly and keyed by file path.
 */
import extra from "./extra/ja.json"

export const files = import.meta.glob("./ja/*.json", { eager: true, import: "default" })
export { extra }
