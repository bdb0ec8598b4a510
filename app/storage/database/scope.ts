/** Who is signed in and for which shop. Changes that do not say so themselves are stamped with it. */
export interface WriteScope {
  business_id?: number | null
  branch_id?: number | null
  user_id?: number | null
  email?: string | null
}

type ScopeSource = () => WriteScope | Promise<WriteScope>

let source: ScopeSource = () => ({})

/** Storage lies below sign-in, so the start-up hands over the function that knows. */
export function setScopeSource(readScope: ScopeSource): void {
  source = readScope
}

let authorSource: () => number | null | undefined = () => null

/** A change is queued within a transaction, which cannot wait for an answer. */
export function setAuthorSource(readUserId: typeof authorSource): void {
  authorSource = readUserId
}

export const readAuthor = () => authorSource() ?? null

/** Nobody signed in, or an unreadable session, is an empty scope: the change itself must not be lost for it. */
export async function readWriteScope(): Promise<WriteScope> {
  try {
    return await source()
  } catch {
    return {}
  }
}
