/*
 * Gathers the Chinese texts, loaded eagerly and keyed by file path.
 */
import extra from "./extra/zh.json"

export const files = import.meta.glob("./zh/*.json", { eager: true, import: "default" })
export { extra }
