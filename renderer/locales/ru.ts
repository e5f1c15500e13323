/*
 * Gathers the Russian texts, loaded eagerly and keyed by file path.
 */
import extra from "./extra/ru.json"

export const files = import.meta.glob("./ru/*.json", { eager: true, import: "default" })
export { extra }
