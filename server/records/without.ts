/** A copy that lacks these fields. For the many rows of a sale: `{ a, ...rest }` takes several times as long. */
export function without(
  fields: Record<string, unknown>,
  names: ReadonlySet<string>,
): Record<string, unknown> {
  const rest: Record<string, unknown> = {}
  for (const name in fields) if (!names.has(name)) rest[name] = fields[name]
  return rest
}
