/*
 * Reads the catalog of shared files, businesses and branches, and keeps it in state for the page.
 * Each reading starts a recovery of receipts beside the request, and a recovery that shared
 * something causes another reading. Callers ask for a new reading through a counter, which other
 * hooks can watch too, or patch single files in place after a change of their own.
 */
import { useCallback, useEffect, useEffectEvent, useState } from 'react'
import type { Catalog, CatalogFile } from '../../../../common/imports/catalog'
import { errorMessage } from '../../../foundation/errors/errorMessage'
import type { Importer } from '../editor/request'
import { recoverImportOperationsOnce } from '../sharing/recovery'
import { requestProductImports } from '../sharing/requests'

export type CatalogState = ReturnType<typeof useCatalog>

export const fileKeyOf = (file: CatalogFile) => `${file.businessId}:${file.fileId}`

/**
 * Compared by identity: an answer with three empty lists is a different object and so counts as
 * known.
 */
const UNKNOWN: Catalog = { files: [], businesses: [], branches: [] }

/** The shared files within reach. Each reading also shares the receipts that were left behind on this device. */
export function useCatalog(user: Importer) {
  const [lists, setLists] = useState(UNKNOWN)
  const [fault, setFault] = useState('')
  const [recoveryFault, setRecoveryFault] = useState('')
  const [reloads, setReloads] = useState(0)
  const reload = useCallback(() => setReloads(count => count + 1), [])
  const recover = useEffectEvent(() => recoverImportOperationsOnce(user))

  useEffect(() => {
    const asking = new AbortController()
    const { signal } = asking
    recover().then(
      shared => {
        setRecoveryFault('')
        // The catalog request runs alongside the recovery and may have been answered before these
        // receipts were shared, so it is made again. A run that was replaced or unmounted leaves
        // that to its successor.
        if (shared > 0 && !signal.aborted) reload()
      },
      error => setRecoveryFault(`Import recovery pending: ${errorMessage(error)}`),
    )
    // A failed reading keeps the lists of the last good one and only sets the fault.
    requestProductImports<Catalog>('/catalog', {}, signal).then(
      answer => {
        if (signal.aborted) return
        setLists(answer)
        setFault('')
      },
      error => !signal.aborted && setFault(errorMessage(error)),
    )
    return () => asking.abort()
  }, [reloads, reload])

  return {
    ...lists,
    fault: fault || recoveryFault,
    isUnreachable: fault !== '',
    /** The server has said which files there are. */
    isKnown: lists !== UNKNOWN,
    isAwaited: lists === UNKNOWN && !fault,
    reloads,
    reload,
    replace: (file: CatalogFile) =>
      setLists(now => ({
        ...now,
        files: now.files.map(one => (fileKeyOf(one) === fileKeyOf(file) ? file : one)),
      })),
    forget: (file: CatalogFile) =>
      setLists(now => ({ ...now, files: now.files.filter(one => fileKeyOf(one) !== fileKeyOf(file)) })),
  }
}

/**
 * Ids may come as text, so they are converted before the strict comparison. A missing id becomes
 * NaN, which matches nothing and leaves the name undefined.
 */
export function namesOf({ businesses, branches }: Catalog, businessId: unknown, branchId: unknown) {
  return {
    business: businesses.find(({ id }) => id === Number(businessId))?.business_name,
    branch: branches.find(({ id }) => id === Number(branchId))?.branch_name,
  }
}

export function destinationLabelOf(user: Importer, lists: Catalog): string {
  const { business, branch } = namesOf(lists, user.business_id, user.branch_id)
  return [
    business || `Business ${user.business_id}`,
    branch || user.branch_name || 'Branch name unavailable',
  ].join(' · ')
}
