import { readJsonSetting } from '../../../foundation/settingsStore'

export type ClaimOperation = { mode: 'create' } | { mode: 'stock'; product_id: number | string }

export interface ClaimDestination {
  business_id: number
  branch_id: number
}

/** Stored before it is sent, so that a claim whose answer was lost is repeated and not made twice. */
export interface SharedImportClaim {
  token: string
  quantity: number
  destination: ClaimDestination
  operation?: ClaimOperation
}

export function pendingClaims(userId: number | string, businessId: number) {
  const keyOf = (fileId: string, rowId: string) =>
    `tavro:shared-import-claim:${userId}:${businessId}:${fileId}:${rowId}`
  return {
    read(fileId: string, rowId: string): SharedImportClaim | undefined {
      const claim = readJsonSetting(keyOf(fileId, rowId)) as SharedImportClaim | undefined // only `write` sets it
      return claim?.token ? claim : undefined
    },
    /** Throws where the browser refuses: a claim that nobody remembers would lock its row for a day. */
    write: (fileId: string, rowId: string, claim: SharedImportClaim) =>
      localStorage.setItem(keyOf(fileId, rowId), JSON.stringify(claim)),
    forget(fileId: string, rowId: string, token: string): void {
      if (this.read(fileId, rowId)?.token === token) localStorage.removeItem(keyOf(fileId, rowId))
    },
  }
}
