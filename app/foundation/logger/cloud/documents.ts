/** What the log needs of the cloud's document store. */
export interface CloudDocuments {
  /** Stores a new document with the store's own time in `timestamp`. Gives its id. */
  add(collection: string, document: Record<string, unknown>, idToken: string): Promise<string>
  /** Newest first by `timestamp`. */
  newest(
    collection: string,
    where: Condition[],
    limit: number,
    idToken: string,
  ): Promise<Record<string, unknown>[]>
}

export type Condition = {
  field: string
  is: 'EQUAL' | 'GREATER_THAN_OR_EQUAL' | 'LESS_THAN_OR_EQUAL'
  value: unknown
}

/** `code` is the provider's word for the failure, for example "RESOURCE_EXHAUSTED". */
export class CloudError extends Error {
  constructor(
    readonly code: string,
    message: string,
  ) {
    super(message)
  }
}

/** The provider's plain HTTP interface: two requests need no client library of several hundred kilobytes. */
export function cloudDocuments(projectId: string): CloudDocuments {
  const database = `projects/${projectId}/databases/(default)/documents`

  async function post(operation: string, body: unknown, idToken: string): Promise<unknown> {
    const response = await fetch(`https://firestore.googleapis.com/v1/${database}:${operation}`, {
      method: 'POST',
      headers: { 'Content-Type': 'application/json', Authorization: `Bearer ${idToken}` },
      body: JSON.stringify(body),
      signal: AbortSignal.timeout(30_000),
    })
    const answer = await response.json()
    if (response.ok) return answer
    const { error } = Array.isArray(answer) ? answer[0] : answer
    throw new CloudError(error?.status ?? String(response.status), error?.message ?? response.statusText)
  }

  return {
    async add(collection, document, idToken) {
      const id = crypto
        .getRandomValues(new Uint8Array(10))
        .reduce((text, byte) => text + byte.toString(16).padStart(2, '0'), '')
      const write = {
        update: { name: `${database}/${collection}/${id}`, fields: toFields(document) },
        updateTransforms: [{ fieldPath: 'timestamp', setToServerValue: 'REQUEST_TIME' }],
        currentDocument: { exists: false },
      }
      await post('commit', { writes: [write] }, idToken)
      return id
    },

    async newest(collection, where, limit, idToken) {
      const filters = where.map(({ field, is, value }) => ({
        fieldFilter: { field: { fieldPath: field }, op: is, value: toValue(value) },
      }))
      const structuredQuery = {
        from: [{ collectionId: collection }],
        ...(filters.length > 0 && { where: { compositeFilter: { op: 'AND', filters } } }),
        orderBy: [{ field: { fieldPath: 'timestamp' }, direction: 'DESCENDING' }],
        limit,
      }
      // The form that the provider promises for this request: one line for each document, and some without one.
      const lines = (await post('runQuery', { structuredQuery }, idToken)) as {
        document?: { name: string; fields?: Record<string, CloudValue> }
      }[]
      return lines.flatMap(({ document }) =>
        document ? [{ ...fromFields(document.fields ?? {}), id: document.name.split('/').pop() }] : [],
      )
    },
  }
}

type CloudValue = Record<string, unknown>

const toFields = (record: object): Record<string, CloudValue> =>
  Object.fromEntries(
    Object.entries(record)
      .filter(([, value]) => value !== undefined)
      .map(([key, value]) => [key, toValue(value)]),
  )

function toValue(value: unknown): CloudValue {
  if (value === null || value === undefined) return { nullValue: null }
  if (value instanceof Date) return { timestampValue: value.toISOString() }
  if (typeof value === 'boolean') return { booleanValue: value }
  if (typeof value === 'number') {
    return Number.isSafeInteger(value) ? { integerValue: String(value) } : { doubleValue: value }
  }
  // The store takes no list inside a list; such a value travels as text.
  if (Array.isArray(value)) {
    return {
      arrayValue: { values: value.map(item => toValue(Array.isArray(item) ? JSON.stringify(item) : item)) },
    }
  }
  return typeof value === 'object'
    ? { mapValue: { fields: toFields(value) } }
    : { stringValue: String(value) }
}

const fromFields = (fields: Record<string, CloudValue>) =>
  Object.fromEntries(Object.entries(fields).map(([key, value]) => [key, fromValue(value)]))

function fromValue(value: CloudValue): unknown {
  const [kind, content] = Object.entries(value)[0] ?? []
  // Each kind names the form of its content.
  if (kind === 'integerValue') return Number(content)
  if (kind === 'mapValue')
    return fromFields((content as { fields?: Record<string, CloudValue> }).fields ?? {})
  if (kind === 'arrayValue') return ((content as { values?: CloudValue[] }).values ?? []).map(fromValue)
  return content
}
