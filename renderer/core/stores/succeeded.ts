/** Hands on an answer that reports success, and throws the error of one that doesn't. */
export function succeeded<T extends object>(answer: T, fallback: string): Extract<T, { success: true }> {
  const { success, error } = (answer ?? {}) as { success?: unknown; error?: string }
  if (success !== true) throw new Error(error || fallback)
  return answer as Extract<T, { success: true }>
}

/** Reports a failure to the console and passes it on to the dialog that asked for the work. */
export async function logged<T>(message: string, work: Promise<T>): Promise<T> {
  try {
    return await work
  } catch (error) {
    console.error(message, error)
    throw error
  }
}
