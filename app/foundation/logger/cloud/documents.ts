/** What the log needs of the cloud's document store. */
export interface CloudDocuments {
  /** Stores a new document with the store's own time in `timestamp`. Gives its id. */
  add(collection: string, document: Record<string, unknown>, idToken: string): Promise<string>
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

/** The provider's plain HTTP interface: one request needs no client library of several hundred kilobytes. */
export function cloudDocuments(projectId: string): CloudDocuments {
  const database = `projects/${projectId}/databases/(default)/documents`

  async function commit(body: unknown, idToken: string): Promise<void> {
    const response = await fetch(`https://firestore.googleapis.com/v1/${database}:commit`, {
      method: 'POST',
      headers: { 'Content-Type': 'application/json', Authorization: `Bearer ${idToken}` },
      body: JSON.stringify(body),
      signal: AbortSignal.timeout(30_000),
    })
    if (response.ok) return
    const answer = await response.json()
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
      await commit({ writes: [write] }, idToken)
      return id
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
