/**
 * The thin layer over the browser's database. A transaction ends by itself as soon as nobody asks anything of
 * it, so while one is open wait only for its own answers.
 */

/** A store in the desktop shell's SQLite takes many records in one request. */
export interface BatchStore extends IDBObjectStore {
  getMany?<T>(keys: readonly IDBValidKey[]): IDBRequest<Map<IDBValidKey, T>>
  putMany?(rows: readonly object[]): IDBRequest | false
}

/** The answer to a request. `failure` says what failed in the caller's words, with the database's error as cause. */
export function answer<T>(request: IDBRequest<T>, failure?: string): Promise<T> {
  return new Promise((resolve, reject) => {
    request.onsuccess = () => resolve(request.result)
    request.onerror = () => reject(failure ? new Error(failure, { cause: request.error }) : request.error)
  })
}

/** Visits the records of a range until `visit` returns false. `visit` itself can't wait for anything. */
export function walk<T>(
  source: IDBObjectStore | IDBIndex,
  range: IDBKeyRange | null,
  direction: IDBCursorDirection,
  visit: (record: T, cursor: IDBCursorWithValue) => unknown,
  failure = 'IndexedDB index cursor failed',
): Promise<void> {
  return new Promise((resolve, reject) => {
    const request = source.openCursor(range, direction)
    request.onerror = () => reject(new Error(failure, { cause: request.error }))
    request.onsuccess = () => {
      const cursor = request.result
      try {
        if (!cursor || visit(cursor.value, cursor) === false) resolve()
        else cursor.continue()
      } catch (error) {
        reject(error)
      }
    }
  })
}

/**
 * Does `work` inside the transaction and resolves with its result once everything is committed. If `work` throws
 * or the database fails, nothing is stored, and the real error comes back; `failure` is for an end without one.
 */
export async function allOrNothing<T>(
  transaction: IDBTransaction,
  work: () => T | Promise<T>,
  failure = 'Offline transaction aborted',
): Promise<T> {
  const end = new Promise<void>((resolve, reject) => {
    transaction.addEventListener('complete', () => resolve())
    transaction.addEventListener('abort', () => reject(transaction.error ?? new Error(failure)))
  })
  end.catch(() => {}) // Heard below, once `work` is done.

  let result: T
  try {
    result = await work()
  } catch (error) {
    abort(transaction)
    const hasEndedBefore = await end.then(
      () => true,
      () => false,
    )
    if (hasEndedBefore) {
      throw new Error('An atomic write waited for something else and was cut off', { cause: error })
    }
    throw transaction.error ?? error
  }
  try {
    transaction.commit() // Otherwise the database first waits whether more requests come.
  } catch {
    // It has ended, or will end by itself.
  }
  await end
  return result
}

export function abort(transaction: IDBTransaction): void {
  try {
    transaction.abort()
  } catch {
    // It has ended already.
  }
}

/** Trying again helps only once somebody has made room. */
export const isDiskFull = (error: unknown) => error instanceof Error && error.name === 'QuotaExceededError'

/** Stops waiting after `limitInMs`. What was asked for goes on and may still happen. */
export function withTimeLimit<T>(work: Promise<T>, limitInMs: number, failure: string): Promise<T> {
  return new Promise((resolve, reject) => {
    const timer = setTimeout(() => reject(new Error(failure)), limitInMs)
    work.then(resolve, reject).finally(() => clearTimeout(timer))
  })
}
