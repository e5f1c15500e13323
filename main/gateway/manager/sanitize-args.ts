/** For log lines: the token stands among the gateway's arguments. */
export function sanitizeSpawnArgs(args: string[]): string[] {
  const secretAt = args.indexOf("--token") + 1
  return args.map((arg, at) => (secretAt > 0 && at === secretAt ? "[redacted]" : arg))
}
