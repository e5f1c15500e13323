/**
 * Finds the errors and warnings about one channel in the doctor's output. Returns undefined if there are none, which
 * can also mean that the output is unclear.
 */
export function parseDoctorOutput(
  output: string,
  channelId: string,
): { errors: string[]; warnings: string[] } | undefined {
  const lines = output.split("\n").map(line => line.trim())
  const about = lines.filter(line => line.toLowerCase().includes(channelId.toLowerCase()))
  const isError = (line: string) => /error|unrecognized key/i.test(line)
  const errors = about.filter(isError)
  const warnings = about.filter(line => !isError(line) && /warning/i.test(line))
  return errors.length + warnings.length ? { errors, warnings } : undefined
}
