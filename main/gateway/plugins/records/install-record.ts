import { realpathSync } from "node:fs"
import { findManagedPlugin } from "../managed-plugins.ts"
import { readInstalledVersion } from "../plugin-folder.ts"

/** The gateway loads a plug-in only if its folder and version match this record. */
export interface InstallRecord {
  source: "npm" | "path"
  spec: string
  sourcePath?: string
  installPath: string
  version: string
  resolvedName?: string
  resolvedVersion?: string
  resolvedSpec?: string
  installedAt: string
}

/** Returns null for a plug-in that Tessro doesn't manage, or that isn't complete. */
export function buildInstallRecord(
  managedId: string,
  directory: string,
): { pluginId: string; record: InstallRecord } | null {
  const plugin = findManagedPlugin(managedId)
  const version = readInstalledVersion(directory)
  if (!plugin || !version) return null
  const installPath = realpathSync(directory)
  const installedAt = new Date().toISOString()
  const { id: pluginId, packageName: name } = plugin
  const record: InstallRecord =
    plugin.recordSource === "path"
      ? { source: "path", spec: directory, sourcePath: directory, installPath, version, installedAt }
      : {
          source: "npm",
          spec: name,
          installPath,
          version,
          resolvedName: name,
          resolvedVersion: version,
          resolvedSpec: `${name}@${version}`,
          installedAt,
        }
  return { pluginId, record }
}

/** Compares two records, except for the time of the installation. */
export function isSameRecord(a: InstallRecord | undefined, b: InstallRecord): boolean {
  const text = (record?: InstallRecord) => JSON.stringify({ ...record, installedAt: undefined })
  return text(a) === text(b)
}
