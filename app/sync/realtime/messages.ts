/*
 * Takes a parsed message from the realtime connection, picks a handler by its type and passes the
 * news on, mostly as app events. The connection is handed in with each message, so handlers can
 * close it or send a heartbeat without knowing the socket. What outlasts a single message lies in
 * one shared object, which is updated before the matching event goes out, so that listeners
 * already read the new state.
 */
import { authService } from '../../auth/authService'
import { emitAppEvent } from '../../foundation/events'
import { readSetting } from '../../foundation/settingsStore'
import { runAdminOutboxAction } from './adminOutboxAction'

type Message = Readonly<Record<string, unknown>>

interface Connection {
  disconnect: () => void
  sendHeartbeat: () => Promise<void>
}

/** What the server has said last about this device. */
export const memory = { sessionId: '', isCustomerDisplayConnected: false, customerDisplayCodes: '' }

const HANDLERS: Partial<Record<string, (message: Message, connection: Connection) => void>> = {
  connected: rememberSession,
  heartbeat_ack: rememberSession,
  session_revoked: endSession,
  sync_change: message => emitAppEvent('realtimeChangesArrived', message),
  sync_changes: message => emitAppEvent('realtimeChangesArrived', message),
  user_online: message => tellPresence(message, { online: true }),
  user_offline: message => tellPresence(message, { online: false }),
  // News of a printer counts as a sign of life too, so the person is reported online with it.
  printer_status_changed: message => tellPresence(message, { online: true, printer_status_changed: true }),
  customer_display_connected: ({ codes }) => showCustomerDisplay(true, codes),
  customer_display_disconnected: () => showCustomerDisplay(false),
  customer_display_select_customer: ({ customer_id, customer_name }) =>
    emitAppEvent('customerDisplaySelectCustomer', { customer_id, customer_name }),
  // The heartbeat waits for the action to finish, so its counts already lack the cancelled
  // changes. A retry only starts the push, so there the report may still show them waiting.
  admin_outbox_action: (message, { sendHeartbeat }) => {
    // A fresh report is the answer to whoever asked for it.
    void runAdminOutboxAction(message).then(sendHeartbeat, error =>
      console.error('[WebSocketStatus] Admin outbox action failed:', error),
    )
  },
  error: ({ message, code }) => {
    // The socket may be older than the present token, so that one is asked about; a "no" signs out.
    if (code === 'SESSION_ENDED') authService.getCurrentUser().catch(() => {})
    else console.error('[WebSocketStatus] Server error:', message, code)
  },
}

export function handleMessage(message: Message, connection: Connection): void {
  const type = String(message.type)
  // The type comes from outside: a plain lookup of "toString" would find the method that every
  // object inherits and call it. Unknown types are ignored.
  if (Object.hasOwn(HANDLERS, type)) HANDLERS[type]?.(message, connection)
}

function rememberSession({ session_id }: Message): void {
  const sessionId = String(session_id ?? '').trim()
  // Acknowledgements repeat the same id, and only a new one is announced. A message without an id
  // leaves the remembered one in place.
  if (!sessionId || sessionId === memory.sessionId) return
  memory.sessionId = sessionId
  emitAppEvent('tavro-own-session', { sessionId })
}

/** Without a device named, all of the person's devices are meant. */
function endSession({ target_device_id: target }: Message, { disconnect }: Connection): void {
  const own = readSetting('tavro_pos_device_id')
  // A device that has no stored id of its own cannot rule itself out, so it ends its session as
  // well.
  if (target && own && String(target) !== own) return
  disconnect()
  emitAppEvent('tavro-session-revoked', null)
}

function tellPresence(
  { user_id, username, full_name }: Message,
  status: { online: boolean; printer_status_changed?: boolean },
): void {
  emitAppEvent('userOnlineStatusChanged', {
    user_id: Number(user_id),
    username: String(username ?? ''),
    full_name: String(full_name ?? ''),
    ...status,
  })
}

function showCustomerDisplay(connected: boolean, codes: unknown = []): void {
  memory.isCustomerDisplayConnected = connected
  // The codes ['A1', 'B2'] become "A1, B2". On a disconnect the default empty list clears what was
  // remembered.
  memory.customerDisplayCodes = Array.isArray(codes) ? codes.join(', ') : ''
  emitAppEvent('customerDisplayStatusChanged', { connected })
}
