import { chmodSync, renameSync, statSync } from "node:fs"
import { parseArgs } from "node:util"
import { editConfig, lastGoodFile, loadConfig, readConfigText } from "../config/config.ts"
import { findRefusedKeys, removeKey } from "../config/refused-keys.ts"
import { readTextIfExists } from "../core/files/edit-json-file.ts"
import { realTarget } from "../core/files/real-path.ts"
import { replacePrivateFile } from "../core/files/replace-file.ts"
import { configFile } from "../core/paths.ts"
import { features } from "../features/index.ts"
import { modelProblems } from "./model-problems.ts"

/**
 * Checks the settings, and with `--fix` repairs them first. Returns exit code 1 only if the gateway can't start or its
 * settings can't be read.
 */
export async function doctor(args: string[]): Promise<number> {
  const { values } = parseArgs({
    args,
    options: { fix: { type: "boolean" }, yes: { type: "boolean" }, "non-interactive": { type: "boolean" } },
  })
  if (values.fix) repair()

  const { raw, fault } = loadConfig()
  const errors = fault
    ? [fault]
    : findRefusedKeys(raw).map(path => `${path.slice(0, 2).join(".")}: Unrecognized key "${path.join(".")}"`)
  const warnings = fault ? [] : modelProblems()
  const featureProblems = fault
    ? []
    : (await Promise.all(features.map(({ problems }) => problems?.() ?? []))).flat()
  for (const text of [...errors, ...featureProblems]) console.log(`error: ${text}`)
  for (const text of warnings) console.log(`warning: ${text}`)
  if (errors.length + featureProblems.length + warnings.length === 0) console.log("No problems found")
  return errors.length ? 1 : 0
}

function repair() {
  // Follows a symbolic link, so that the link itself stays.
  const file = realTarget(configFile())
  // Throws if this user may not read the file: then its content isn't at fault.
  readConfigText()
  if (loadConfig().fault) {
    const aside = `${file}.broken-${Date.now()}`
    const moveAside = () => {
      renameSync(file, aside)
      return true
    }
    const lastGood = readTextIfExists(lastGoodFile())
    // Moves the old file only after the copy is written: on a full disk, no settings would be left.
    if (lastGood === undefined) moveAside()
    else replacePrivateFile(file, lastGood, moveAside)
    makePrivate(aside)
    console.log(`Moved the unreadable settings to ${aside}`)
    console.log(
      lastGood === undefined
        ? "There is no good copy: starting with none"
        : "Put the last good settings in their place",
    )
  }
  if (!findRefusedKeys(loadConfig().raw).length) return
  const before = `${configFile()}.before-fix`
  replacePrivateFile(before, readConfigText()!)
  let removed: string[][] = []
  editConfig(settings => {
    removed = findRefusedKeys(settings)
    for (const path of removed) removeKey(settings, path)
    return settings
  })
  for (const path of removed) console.log(`Removed ${path.join(".")}`)
  console.log(`The settings as they were are in ${before}`)
}

/** Makes a file readable only by its owner. The user may have created it by hand, and it can contain API keys. */
function makePrivate(path: string) {
  try {
    if (statSync(path).isFile()) chmodSync(path, 0o600)
  } catch {
    // The file belongs to another user. The repair continues.
  }
}
