import type { Kind } from '../../../common/records/kinds'
import { findMember } from '../../accounts/rights'
import type { Session } from '../../accounts/sessions'
import type { Queries } from '../../database/database'
import { Refusal } from '../../http/refusal'
import { EFFECTS } from '../../records/effects'
import { findByLocalIds } from '../../records/localIds'
import { type Change, readChange, type SentChange } from './changes'
import { isSentBy } from './work'

interface Match {
  entity: unknown
  local_id: string
  server_id: number
  sale_number?: unknown
}

/**
 * Which of these new records are here, for a device that did not hear the answer to its push. Only creates are looked
 * up: a known record says nothing about whether an edit of it has arrived. The number of a bill is no proof either,
 * since two tills can draw the same one.
 */
export async function lookUpCreates(queries: Queries, session: Session, items: SentChange[]) {
  const matches: Match[] = []
  for (const creates of groupsOf(items.flatMap(item => readCreate(item, session)))) {
    const [{ kind, place }] = creates
    if (!(await findMember(queries, session, place.business_id))) continue
    const localIds = creates.flatMap(({ localId }) => localId ?? [])
    const known = await findByLocalIds(queries, kind, place.business_id, localIds)
    const found = creates.flatMap(({ sent, localId, place: { branch_id } }) => {
      const record = known.get(localId ?? '')
      const isHis = record && isSentBy(record, session.person.id)
      return isHis && localId && (record.branch_id ?? branch_id) === branch_id
        ? { sent, localId, record }
        : []
    })
    const conflicts = await EFFECTS[kind]?.conflictsOf?.(
      queries,
      found.map(({ record }) => record),
    )
    for (const [position, { sent, localId, record }] of found.entries()) {
      // Only the answer to its create tells staff what speaks against it: the device sends that again.
      if (conflicts?.[position]) continue
      const { id: server_id, sale_number } = record
      matches.push({
        entity: sent.entity,
        local_id: localId,
        server_id,
        ...(kind === 'sales' && { sale_number }),
      })
    }
  }
  return { new_ids: Object.fromEntries(matches.map(match => [match.local_id, match.server_id])), matches }
}

function readCreate(item: SentChange, session: Session): Change[] {
  try {
    const change = readChange(item, session)
    return change.action === 'create' ? [change] : []
  } catch (error) {
    if (error instanceof Refusal) return []
    throw error
  }
}

type Group = [Change, ...Change[]]

function groupsOf(creates: Change[]): Group[] {
  const groups = new Map<string, Group>()
  const keyOf = ({ kind, place }: { kind: Kind; place: Change['place'] }) => `${kind}:${place.business_id}`
  for (const create of creates) {
    const group = groups.get(keyOf(create))
    if (group) group.push(create)
    else groups.set(keyOf(create), [create])
  }
  return [...groups.values()]
}
