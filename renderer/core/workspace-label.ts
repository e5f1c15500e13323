import { isDefaultWorkspace, normalizeWorkspacePath } from "./workspace.ts"

type Labels = Record<string, string>

/** The name under which the page shows a workspace; `defaultLabel` is the translated one of the default workspace. */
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

/** A short name that tells a workspace from its namesakes: "proj", "proj1". */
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
