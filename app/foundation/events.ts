import type { StoredSale, StoredSaleLine } from '../../common/sale/records'
import type { ReturnSelection } from '../../common/sale/returnValue'
import type { PushStatus, WindowState } from './shells/contract'

export type OutboxChangeDetail = {
  count?: number
  retry?: boolean
  deleted?: boolean
  updated?: boolean
  sent?: boolean
  pushFinished?: boolean
  restored?: boolean
}

export type CommittedChange = {
  entity: string
  action: string
  entity_id: string | number | null
  local_id: string | null
  data: Record<string, unknown>
}

export type SyncCompletedDetail = {
  lastSync: string
  lastPullAt?: string
  count?: number
  initial?: boolean
  source?: string
}

export type SyncProgressDetail = {
  phase: 'initial' | 'catchup' | null
  rows: number
  total: number
  /** Null when there is nothing to wait for. */
  percent: number | null
  active: boolean
  done: boolean
  table?: string
}

export type ServerDataDetail = {
  entity: string
  action: string
  entity_id?: string | number | null
  /** About the rows, never their content. */
  data?: Record<string, unknown>
  /** Over the socket, unless it says otherwise. */
  transport?: 'websocket' | 'http_brotli'
}

export type ToastOptions = {
  duration?: number
  type?: 'success' | 'info' | 'warning' | 'error'
  /** It takes the place of a message of the same topic. */
  topic?: string
}

type Id = string | number | null
type None = undefined

/**
 * Every event of the application with its detail. A new event is a new line here. Events stay inside the window
 * that sent them. That stored data has changed is no event: storage tells every window, see `onStored`.
 */
export type AppEvents = {
  // Data and its way to the server
  outboxChange: OutboxChangeDetail
  /** A change of this device is stored: the other devices of the shop may learn of it before the server does. */
  changeCommitted: CommittedChange
  outboxProgress: { phase: string; startedAt: number; [field: string]: unknown }
  /** The server has numbered a product that was made on this device. */
  itemCodeAssigned: {
    local_id: string
    server_id: number
    item_code: string
    business_id: number
    branch_id: number
  }
  /** For whoever watches the sync. Screens follow what is stored, see `onStored`. */
  serverDataArrived: ServerDataDetail
  syncCompleted: SyncCompletedDetail
  /** A message of the realtime socket with changes, as it came. Only a device without the change stream takes it. */
  realtimeChangesArrived: object
  /** How far a download is that the person has to wait for. */
  syncV3Progress: SyncProgressDetail
  /** The server has this person in another branch than this device, and a switch did not help. */
  syncV3ScopeMismatch: { client_branch_id: Id; server_branch_id: Id }
  initialSyncReady: { epoch?: string | number; background?: boolean } | None
  initialSyncCompleted: SyncCompletedDetail & { userId?: Id; timestamp?: string }
  syncHealthIssue: { source: string; message: string; total: number }
  /** Somebody wants to see what has not been sent yet. */
  openOutboxRequested: None
  syncConflictsDetected: { conflicts: unknown[] }

  // Who works where
  /** Somebody signed in with a password or a provider. */
  sessionStarted: None
  /** Signed out, for whatever reason: sockets, timers and caches of the session end here. */
  sessionEnded: None
  /** The server confirmed another branch: open sockets still carry the old token. */
  sessionTokenChanged: { token: string }
  /** From this moment on reads are for another person, business or branch. */
  scopeChanged: None
  userBranchChanged: { branchId?: Id; user?: unknown } | None
  userOnlineStatusChanged: {
    user_id?: Id
    username?: string
    full_name?: string
    online: boolean
    printer_status_changed?: boolean
  }
  'tavro-session-revoked': unknown
  'tavro-own-session': { sessionId: string }

  // The till
  saleInProgressChanged: { active: boolean }
  posPageActivated: None
  /** Somebody in the back office wants this bill at the till, perhaps to take back what he has chosen of it. */
  posOpenBill: {
    bill: StoredSale & { items: StoredSaleLine[] }
    saleNumber: string
    selection?: ReturnSelection
  }
  /** The shell of the device has read a code for the till. */
  'tavro-pos-barcode': string | None
  /** Somebody signed in at the till with a PIN, locked it, or left. */
  posCashierSessionChanged: None
  /** Somebody wants to sell into another register. */
  openDrawerSelectionRequested: None
  selectedCashierChanged: { cashierId: Id; branchId: Id }
  customerDisplayStatusChanged: { connected: boolean }
  /** The customer has said at the display who he is. */
  customerDisplaySelectCustomer: { customer_id: unknown; customer_name: unknown }
  /** Somebody arranged the till's keypad. */
  keyboardLayoutUpdated: None

  // Printing
  printerConnectionStatusChanged: { source: string; [field: string]: unknown } | None
  printerSettingsUpdated: None
  printersDetected: { total?: number; connected?: number; printers: unknown[] }
  /** Another device sends something to print, or says what became of it. */
  printCommandReceived: Record<string, unknown>
  barcodeAutoPrintChanged: { enabled: boolean }

  // The shell around the page
  tavroNativeDeviceResume: None
  tavroNativeUsbPrintersChanged: None
  tavroNativePrinterStatusChanged: None
  tavroNativePushStatus: PushStatus | None
  'tavroDesktop:appSettings': Record<string, unknown>
  'tavroDesktop:windowStateChanged': WindowState

  // Settings and screens
  appToast: { message: string } & ToastOptions
  navigateToPage: { page: string; productId?: string | number; openCustomerAccount?: unknown }
  generalSettingsChanged: { settings: Record<string, unknown> }
  /** Somebody changed the look; `key` says whose. */
  'tavro-appearance-changed': { key: string; preferences: unknown }
}

export type AppEventName = keyof AppEvents

type DetailArguments<Name extends AppEventName> = undefined extends AppEvents[Name]
  ? [detail?: AppEvents[Name]]
  : [detail: AppEvents[Name]]

/** Tells the other parts of this window. Never throws: a listener's fault is not the sender's. */
export function emitAppEvent<Name extends AppEventName>(
  name: Name,
  ...[detail]: DetailArguments<Name>
): void {
  try {
    window.dispatchEvent(new CustomEvent(name, { detail }))
  } catch {
    // There is no window to tell, for example in a worker.
  }
}

/** Calls the listener for every such event until the returned function is called. */
export function onAppEvent<Name extends AppEventName>(
  name: Name,
  listener: (detail: AppEvents[Name]) => void,
): () => void {
  // In a worker nobody is told anything.
  if (typeof window === 'undefined') return () => {}
  const hear = (event: Event) => {
    // The table above is the contract between senders and listeners; an event without detail carries null.
    listener(((event as CustomEvent).detail ?? undefined) as AppEvents[Name])
  }
  window.addEventListener(name, hear)
  return () => window.removeEventListener(name, hear)
}

export function showToast(message: string, options: ToastOptions = {}): void {
  emitAppEvent('appToast', { message, ...options })
}
