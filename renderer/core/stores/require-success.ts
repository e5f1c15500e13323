/** Returns a response that reports success, and throws the error of any other. */
export function requireSuccess<T extends object>(
  response: T,
  fallback: string,
): Extract<T, { success: true }> {
  const { success, error } = (response ?? {}) as { success?: unknown; error?: string }
  if (success !== true) throw new Error(error || fallback)
  return response as Extract<T, { success: true }>
}

/** Logs an error, and throws it again for the dialog that started the operation. */
export async function logAndRethrow<T>(message: string, work: Promise<T>): Promise<T> {
  try {
    return await work
  } catch (error) {
    console.error(message, error)
    throw error
  }
}
