/** Long work that a device does at once. A server does it step by step, and hears others in between. */
export type Steps<Result> = Generator<void, Result>

export function atOnce<Result>(steps: Steps<Result>): Result {
  for (;;) {
    const { done, value } = steps.next()
    if (done) return value
  }
}

const ROWS_OF_A_STEP = 100

export function* inSteps<Row, Result>(rows: readonly Row[], read: (row: Row) => Result): Steps<Result[]> {
  const results: Result[] = []
  for (const row of rows) {
    results.push(read(row))
    if (results.length % ROWS_OF_A_STEP === 0) yield
  }
  return results
}
