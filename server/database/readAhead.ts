import type { Queries, Transaction } from './database'

/** Asks what will be needed soon. It waits for nothing: only what it asks at once is read ahead. */
export type Reads = (queries: Queries) => Promise<unknown>

/**
 * Sends reads now, so that they travel with the statement before them, and answers them from that when they are asked
 * again. Any other statement may have changed what they found: from then on the database is asked.
 */
export function readAhead(tx: Transaction, reads: Reads): Transaction {
  const answers = new Map<string, Promise<unknown[]>>()
  const keyOf = (sql: string, params?: unknown[]) => sql + JSON.stringify(params)
  reads({
    query<Row>(sql: string, params?: unknown[]) {
      const answer = tx.query<Row>(sql, params)
      answers.set(keyOf(sql, params), answer)
      return answer
    },
  }).catch(() => {}) // Whoever asks again hears of it, or else the commit does.

  return {
    query<Row>(sql: string, params?: unknown[]) {
      const key = answers.size > 0 ? keyOf(sql, params) : ''
      const answer = answers.get(key)
      if (answers.delete(key)) return answer as Promise<Row[]> // the same statement gives the same rows
      answers.clear()
      return tx.query<Row>(sql, params)
    },
    send(sql, params) {
      if (!sql.startsWith('savepoint ')) answers.clear()
      tx.send(sql, params)
    },
  }
}
