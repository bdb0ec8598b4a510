// Shared by the windows and the agent, so it imports nothing.

/** A subscription that the agent renewed by itself. It has no session: the next window tells the server. */
export interface PendingPushResubscription {
  subscription: PushSubscriptionJSON
  oldEndpoint: string | null
  notifiedClient: boolean
  savedAt: number
}

/** Runs one request on the records, which are kept by the application's folder. */
export async function withPendingPushStore<Result>(
  mode: IDBTransactionMode,
  ask: (store: IDBObjectStore) => IDBRequest<Result>,
): Promise<Result> {
  const database = await new Promise<IDBDatabase>((resolve, reject) => {
    const opening = indexedDB.open('TavroPendingPushDB', 1)
    opening.onupgradeneeded = () => opening.result.createObjectStore('pending')
    opening.onsuccess = () => resolve(opening.result)
    opening.onerror = () => reject(opening.error)
  })
  return new Promise<Result>((resolve, reject) => {
    const transaction = database.transaction('pending', mode)
    const request = ask(transaction.objectStore('pending'))
    transaction.oncomplete = () => resolve(request.result)
    transaction.onabort = () => reject(transaction.error ?? new Error('tx aborted'))
  }).finally(() => database.close())
}

export const keyBytesOf = (base64url: string) =>
  Uint8Array.from(atob(base64url.replaceAll('-', '+').replaceAll('_', '/')), character =>
    character.charCodeAt(0),
  )
