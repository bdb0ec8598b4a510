type Row = Record<string, unknown>
type Tables = Record<string, Row[]>

export interface Download {
  /** The moment of the snapshot: what has changed since follows as changes. */
  timestamp?: string
  tables?: Tables
  /** From an older server: all that it brings. */
  products?: Row[]
  /** From an older server, by their ids. Its tables may lack them. */
  businesses?: Record<string, Row & { branches?: Row[] }>
}

const BUSINESS_FIELDS = ['currency', 'address', 'city', 'state', 'country', 'phone', 'email']

/** The rows of a download in any of its forms; nothing when it has none of them. */
export function tablesOf({ tables, products, businesses = {} }: Download): Tables | undefined {
  if (!tables) return products && { products }
  const listed = Object.entries(businesses).filter(([id]) => Number(id) > 0)
  const ownerOf = (branch: Row) => listed.find(([, one]) => one.branches?.some(({ id }) => id === branch.id))
  const branches = (tables.branches ?? []).map(branch => ({
    ...branch,
    business_id: branch.business_id ?? (Number(ownerOf(branch)?.[0]) || null),
  }))
  if (tables.businesses?.length) return { ...tables, branches }

  const made = new Map<number, Row>()
  const make = (id: number, from: Row) => id > 0 && !made.has(id) && made.set(id, businessRow(id, from))
  for (const branch of branches) make(Number(branch.business_id), branch)
  for (const [id, one] of listed)
    make(Number(id), { ...one, business_name: one.name ?? one.business_name, business_code: one.code })
  return { ...tables, branches, businesses: [...made.values()] }
}

function businessRow(id: number, from: Row): Row {
  return {
    id,
    business_name: from.business_name ?? `Business ${id}`,
    business_code: from.business_code ?? null,
    ...Object.fromEntries(BUSINESS_FIELDS.map(field => [field, from[field] ?? null])),
    timezone: from.timezone ?? 'Asia/Colombo',
    is_active: from.is_active ?? true,
  }
}
