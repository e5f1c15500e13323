import { isDefaultWorkspace, normalizeWorkspacePath } from "./workspace.ts"

type Labels = Record<string, string>

/** Returns a workspace's display name. `defaultLabel` is the translated name of the default workspace. */
export function workspaceLabel(
  path: unknown,
  defaultLabel: string,
  labels: Labels = {},
  knownPaths: readonly string[] = [],
): string {
  const normal = normalizeWorkspacePath(path)
  if (!normal || isDefaultWorkspace(normal)) return defaultLabel
  return disambiguateWorkspaceLabels(normal, knownPaths, labels)
}

/** Returns a workspace's own label, or else a unique short name: folders of the same name become "proj" and "proj1". */
export function disambiguateWorkspaceLabels(
  path: string,
  knownPaths: readonly string[],
  labels: Labels,
): string {
  const normal = normalizeWorkspacePath(path)
  if (!normal || isDefaultWorkspace(normal)) return ""
  const own = labels[normal]?.trim() || labels[path.trim()]?.trim()
  if (own) return own

  const candidates = new Set(
    [...knownPaths, normal].map(normalizeWorkspacePath).filter(other => other && !isDefaultWorkspace(other)),
  ) as Set<string>
  const name = baseName(normal)
  const namesakes = [...candidates].filter(other => baseName(other) === name)
  const taken = new Set(
    [...candidates].filter(other => other !== normal).map(other => labels[other]?.trim() || undefined),
  )

  const position = namesakes.indexOf(normal)
  if (position === 0 && !taken.has(name)) return name
  let counter = Math.max(position, 1)
  while (taken.has(`${name}${counter}`)) counter++
  return `${name}${counter}`
}

function baseName(path: string): string {
  return path.split(/[\\/]/).findLast(Boolean) ?? path
}
