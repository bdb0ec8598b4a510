/*
 * Turns the pending and failed changes of the signed-in business into rows of plain text. Entries
 * are ranked and cut to the limit first, and only those left are labelled, explained and redacted.
 * Ranking, label, message and the needs_server_id flag share one test for a missing server id, so
 * they agree about an entry.
 */
import { isServerId } from '../../../common/records/ids'
import { redact } from '../../../common/text/redact'
import type { OutboxEntry, OutboxStatus } from '../database/schema'
import { lastChangedAt, listOwnOutbox } from './outbox'
import { describePushError } from './pushErrors'

/** What the office sees of a waiting change, through the till's heartbeat. */
export interface OutboxPreviewRow {
  st: OutboxStatus
  label: string
  msg: string
  /**
   * Holds the same text as msg.
   */
  server_error: string
  needs_server_id: boolean
  outbox_id: string
  local_id: string
  entity: string
  action: string
  entity_id: string
  error_status: string
  created_at: string
  updated_at: string
  /**
   * Indented JSON, cut at DETAIL_LIMIT characters, so a long one may not parse.
   */
  detail_json: string
}

const DETAIL_LIMIT = 12_000

/** Failed changes first, then creates that the server does not know, then the rest; the newest first in each. */
export function mostUrgent(entries: readonly OutboxEntry[], limit: number): OutboxEntry[] {
  // The status is asked first: a failed create ranks 0, not 1.
  const rankOf = (entry: OutboxEntry) =>
    entry.status === 'error' ? 0 : outboxRowNeedsServerId(entry) ? 1 : 2
  // Sorts a copy, as the caller's list is readonly. Equal ranks give 0, and then the later change
  // decides.
  return entries
    .toSorted((a, b) => rankOf(a) - rankOf(b) || lastChangedAt(b) - lastChangedAt(a))
    .slice(0, limit)
}

export async function getOutboxHeartbeatPreview(limit = 10): Promise<OutboxPreviewRow[]> {
  try {
    return mostUrgent(await listOwnOutbox(['pending', 'error']), limit).map(toPreview)
  } catch (error) {
    // A failed read has already become an empty list in listOutbox; this also covers a scope that
    // cannot be read.
    console.warn('[offlineDB] getOutboxHeartbeatPreview failed:', error)
    return []
  }
}

function outboxRowNeedsServerId(entry: OutboxEntry): boolean {
  return entry.action === 'create' && !isServerId(entry.entity_id)
}

export function outboxRowLabel(entry: OutboxEntry): string {
  // The server's id goes before the local one.
  const id = entry.entity_id || entry.local_id
  const kind = (entry.entity || 'change').replaceAll('_', ' ')
  return [
    outboxRowNeedsServerId(entry) ? 'NO SERVER ID · ' : '',
    `${kind} · ${entry.action || 'sync'}`,
    id ? ` (#${id})` : '',
    entry.data?.sale_number ? ` · Bill ${entry.data.sale_number}` : '',
  ].join('')
}

/** Why the change is still here. The same reason is often stored in several fields; it is said once. */
export function outboxRowMessage(entry: OutboxEntry): string {
  // The entry itself supplies the keys that find its own error in an answer about several rows.
  const parts = [describePushError(entry.server_result, entry)].filter(Boolean)
  for (const text of [entry.error, entry.reason]) {
    // Containment counts both ways, and the text that came first stays: after "Name is taken", the
    // reason "Name is taken (attempt 1/5)" is dropped.
    const isSaid = !text || parts.some(part => part.includes(text) || text.includes(part))
    if (!isSaid) parts.push(text)
  }
  const http = `HTTP ${entry.error_status}`
  // The server's answer may already have brought the same status into the text.
  if (entry.error_status && !parts.some(part => part.includes(http))) parts.push(http)
  if (parts.length > 0) return parts.join(' · ')
  if (entry.status === 'error') return '(no detail stored)'
  return outboxRowNeedsServerId(entry) ? 'No server_id yet — waiting for a successful push response' : ''
}

function toPreview(entry: OutboxEntry): OutboxPreviewRow {
  const msg = redact(outboxRowMessage(entry))
  const needs_server_id = outboxRowNeedsServerId(entry)
  const { id, local_id, entity, action, entity_id, status, reason, error, error_status } = entry
  const { server_result, created_at, updated_at, data } = entry
  // Redacted as an object before it is written out and cut, so that redact sees whole fields.
  const detail = {
    ...{ id, local_id, entity, action, entity_id, status, needs_server_id },
    ...{ reason, error, error_status, server_result, created_at, updated_at, data },
  }
  return {
    st: status,
    label: outboxRowLabel(entry),
    msg,
    server_error: msg,
    needs_server_id,
    outbox_id: text(id),
    local_id: text(local_id),
    entity: text(entity),
    action: text(action),
    entity_id: text(entity_id),
    error_status: text(error_status),
    created_at,
    updated_at,
    detail_json: JSON.stringify(redact(detail), null, 2).slice(0, DETAIL_LIMIT),
  }
}

function text(value: unknown): string {
  return String(value ?? '')
}
