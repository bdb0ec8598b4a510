/**
 * Reads a blob into a data URL; a failed read rejects with `failure` as message.
 */
export function readDataUrl(blob: Blob, failure = 'Could not read file'): Promise<string> {
  return new Promise((resolve, reject) => {
    const reader = new FileReader()
    reader.onload = () => resolve(String(reader.result))
    reader.onerror = () => reject(new Error(failure))
    reader.readAsDataURL(blob)
  })
}
