type Row = Readonly<Record<string, unknown>>

const KEPT = [
  'paying_account_holder',
  'cheque_print_status',
  'cheque_print_batch',
  'bank_name',
  'notes',
  'pictures',
]

/** What was entered or printed here stays when the server's copy does not know it. */
export function preserveTransactionPrintFields<T extends Row>(
  stored: Row | null | undefined,
  incoming: T,
): T {
  const kept = KEPT.filter(field => isMissing(incoming, field) && stored && !isMissing(stored, field))
  return { ...incoming, ...Object.fromEntries(kept.map(field => [field, stored?.[field]])) }
}

function isMissing(row: Row, field: string): boolean {
  return field === 'pictures'
    ? countPictures(row.pictures) === 0
    : row[field] === null || row[field] === undefined || row[field] === ''
}

/** Pictures are a list or, in older rows, its JSON text. */
function countPictures(pictures: unknown): number {
  if (typeof pictures !== 'string') return Array.isArray(pictures) ? pictures.length : 0
  try {
    const list: unknown = JSON.parse(pictures)
    return Array.isArray(list) ? list.length : 0
  } catch {
    return 0
  }
}
