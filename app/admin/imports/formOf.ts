/** In their order, without those that are undefined. What is neither file nor text travels as JSON. */
export function formOf(fields: Record<string, unknown>): FormData {
  const form = new FormData()
  for (const [name, value] of Object.entries(fields)) {
    if (value === undefined) continue
    form.append(name, value instanceof File || typeof value === 'string' ? value : JSON.stringify(value))
  }
  return form
}
