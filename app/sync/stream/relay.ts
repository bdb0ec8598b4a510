import { isRelayRowInUserBranch } from '../../data/received/rowScope'
import { emitAppEvent } from '../../foundation/events'
import { isUiBusy, isUiRecentlyActive } from '../../storage/database/busy'
import { isRecord } from '../../storage/outbox/payloadTimes'
import { applyServerRows, type ServerRow } from '../apply/applyServerRows'
import type { StreamUser } from './streamKeys'
import type { StreamMessage } from './streamSocket'

const MAX_AT_ONCE = 64
/** What is edited in one go comes as several rows, which are stored together. */
const GATHER_MS = 8
const RETRY_WHILE_BUSY_MS = 500

/** What one device tells the others of its business, ahead of the server's own word. */
export interface RelayedChange {
  entity: string
  action: string
  entity_id: number | string | null
  data: Record<string, unknown>
}

/** Without what must not leave the device: peers have no use for it. */
export function relayMessage({ entity, action, entity_id, data }: RelayedChange): StreamMessage {
  const { password, current_password, pos_cashier_pin, ...shared } = data
  return {
    type: 'relay_change',
    entity,
    action,
    entity_id,
    data: shared,
    relay_id: `r_${Date.now().toString(36)}_${Math.random().toString(36).slice(2, 10)}`,
    relay_ts: new Date().toISOString(),
  }
}

/** Changes that other devices have just made. They are stored when the till is idle. */
export class PeerChanges {
  private readonly waiting: ServerRow[] = []
  private timer: ReturnType<typeof setTimeout> | undefined
  private isStoring = false

  constructor(
    private readonly user: StreamUser,
    private readonly signal: AbortSignal,
  ) {
    signal.addEventListener('abort', () => {
      clearTimeout(this.timer)
      this.waiting.length = 0
    })
  }

  get isBusy(): boolean {
    return this.isStoring
  }

  receive(message: StreamMessage): void {
    const { entity, action, entity_id, relay_id, relay_ts } = message
    if (entity === 'print_command') {
      emitAppEvent('printCommandReceived', message)
      return
    }
    const data = isRecord(message.data) ? message.data : {}
    if (!entity || !action || !entity_id || !isRelayRowInUserBranch(entity, data, this.user)) return
    const timestamp = relay_ts || data.updated_at
    this.waiting.push({
      entity,
      action,
      entity_id,
      data,
      timestamp,
      relay_id,
      received_at: performance.now(),
    })
    this.schedule(GATHER_MS)
  }

  private schedule(ms: number): void {
    this.timer ??= setTimeout(() => {
      this.timer = undefined
      void this.store()
    }, ms)
  }

  private async store(): Promise<void> {
    if (this.isStoring) return
    this.isStoring = true
    while (this.waiting.length > 0 && !isUiBusy() && !isUiRecentlyActive()) {
      try {
        await applyServerRows(this.waiting.splice(0, MAX_AT_ONCE), {
          road: 'relay',
          isCurrent: () => !this.signal.aborted,
        })
      } catch (error) {
        console.warn('[SyncV3] relay batch flush failed', error)
      }
    }
    this.isStoring = false
    if (this.waiting.length > 0) this.schedule(RETRY_WHILE_BUSY_MS)
  }
}
