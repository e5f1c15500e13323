import { isPlainObject, type JsonObject } from "../../../common/plain-object.ts"

const sectionsWithPrivateKeys = ["meta", "agents", "gateway"]

/** Removes the application's own keys from a configuration, and returns them in the same nesting. */
export function splitPrivateConfig(config: JsonObject): JsonObject {
  const tree = moveKeys(config, key => key === "tessroPrivate")
  for (const name of sectionsWithPrivateKeys) {
    const section = config[name]
    if (isPlainObject(section)) {
      addUnlessEmpty(
        tree,
        name,
        moveKeys(section, key => key.toLowerCase().startsWith("private")),
      )
    }
  }
  const plugins = config.plugins
  if (isPlainObject(plugins) && isPlainObject(plugins.entries)) {
    const entries: JsonObject = {}
    for (const [id, entry] of Object.entries(plugins.entries)) {
      if (isPlainObject(entry))
        addUnlessEmpty(
          entries,
          id,
          moveKeys(entry, key => key === "metadata"),
        )
    }
    if (Object.keys(entries).length > 0) tree.plugins = { entries }
  }
  return tree
}

function moveKeys(from: JsonObject, isPrivate: (key: string) => boolean): JsonObject {
  const moved: JsonObject = {}
  for (const key of Object.keys(from).filter(isPrivate)) {
    moved[key] = from[key]
    delete from[key]
  }
  return moved
}

function addUnlessEmpty(tree: JsonObject, key: string, part: JsonObject): void {
  if (Object.keys(part).length > 0) tree[key] = part
}
