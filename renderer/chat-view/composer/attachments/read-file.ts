export function readFileAsBase64(file: File): Promise<string> {
  return new Promise((resolve, reject) => {
    const reader = new FileReader()
    reader.onerror = () => reject(new Error(`Failed to read file: ${file.name}`))
    reader.onload = () => {
      const url = String(reader.result ?? "")
      const comma = url.indexOf(",")
      if (comma < 0) return reject(new Error(`Invalid data URL from FileReader for ${file.name}`))
      const base64 = url.slice(comma + 1)
      if (base64) resolve(base64)
      else reject(new Error(`Empty base64 data for ${file.name}`))
    }
    reader.readAsDataURL(file)
  })
}
