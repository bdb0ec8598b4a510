import {
  type ChequeBankLayout,
  type ChequeBankRow,
  type ChequeLayer,
  chequeLayoutSettingsPayload,
  normalizeChequeBankLayout,
} from '../../../../common/cheques/layout'
import { callServer, type ServerCall } from '../../../foundation/api'
import { showToast } from '../../../foundation/events'
import { confirmDialog } from '../../../ui/layers/confirmDialog'
import { activeLayoutOf, type Desk } from '../desk'

/** The bank as the server has it afterwards; null when that failed, which is said in the words of `failure`. */
export async function sendBankChange(
  desk: Desk,
  path: string,
  call: ServerCall,
  failure = (why: string) => `Failed: ${why}`,
): Promise<ChequeBankRow | null> {
  const answer = await callServer<ChequeBankRow>(`/api/v1/banks${path}`, call)
  if (!answer.ok) {
    showToast(failure(answer.message), { type: 'error', duration: 6_000 })
    return null
  }
  // For the copy that serves without a network.
  void desk.account?.loadBanks()
  return answer.data
}

export function layoutOf({ account, kept }: Desk, row: ChequeBankRow): ChequeBankLayout {
  const onDevice = kept.layouts.read()[row.id]
  // What the platform owner sees becomes everybody's default when he saves, so nothing of his own lies over it.
  const withoutOwn = { cheque_user_settings: null, cheque_user_image_url: null, has_user_override: false }
  if (!account || account.isPlatformOwner)
    return normalizeChequeBankLayout({ ...row, ...withoutOwn }, onDevice)
  return normalizeChequeBankLayout(
    { ...row, has_user_override: row.has_user_override || !!onDevice },
    onDevice,
  )
}

async function loadPublicBanks(): Promise<ChequeBankRow[]> {
  const answer = await callServer<ChequeBankRow[]>('/api/v1/banks', { token: null, timeoutInMs: 5_000 })
  return answer.ok && Array.isArray(answer.data) ? answer.data : []
}

export async function loadLayouts(desk: Desk): Promise<void> {
  const rows = await (desk.account?.loadBanks() ?? loadPublicBanks())
  const [fallback, loadFault] = desk.account
    ? [
        { id: 'custom', cheque_settings: { year_20_preprinted: true } },
        'Could not load banks from API. Using offline fallback.',
      ]
    : [{ id: 'guest-custom' }, 'Bank templates are unavailable. You can use the custom layout.']
  if (rows.length === 0)
    return desk.set({ layouts: [layoutOf(desk, fallback)], loadFault, isPickingBank: true })
  desk.set({ layouts: rows.map(row => layoutOf(desk, row)), loadFault: '', isPickingBank: false })
  desk.set({ activeId: activeLayoutOf(desk.get()).id })
}

/** In memory only. Whatever has waited for an answer names the bank that it was asked for. */
export function patchLayout(
  desk: Desk,
  changes: Partial<ChequeBankLayout>,
  id = activeLayoutOf(desk.get()).id,
): void {
  desk.set({
    layouts: desk.get().layouts.map(layout => (layout.id === id ? { ...layout, ...changes } : layout)),
  })
}

function keepOnDevice({ kept }: Desk, id: string, settings: ChequeLayer | undefined): void {
  kept.layouts.write({ ...kept.layouts.read(), [id]: settings })
}

export async function saveChequeLayout(desk: Desk, layout: ChequeBankLayout): Promise<void> {
  const cheque_settings = chequeLayoutSettingsPayload(layout)
  keepOnDevice(desk, layout.id, cheque_settings)
  if (!desk.account) return
  const { isPlatformOwner } = desk.account
  patchLayout(desk, { has_user_override: !isPlatformOwner }, layout.id)
  const saved = await sendBankChange(
    desk,
    `/${layout.id}/${isPlatformOwner ? 'settings' : 'user-settings'}`,
    { method: 'PUT', body: { cheque_settings } },
    why => `Settings saved locally (DB sync failed: ${why})`,
  )
  // A copy would later hide a newer default from him, and overwrite it at his next save.
  if (saved && isPlatformOwner) keepOnDevice(desk, layout.id, undefined)
}

export async function resetChequeLayout(desk: Desk): Promise<void> {
  const { id, name } = activeLayoutOf(desk.get())
  const title = `Reset your custom cheque layout for "${name}" back to the default?`
  const text = 'Your saved offsets, field positions and any uploaded image override will be removed.'
  if (!(await confirmDialog({ title, text, confirm: 'Reset', danger: true }))) return
  keepOnDevice(desk, id, undefined)
  const row = await sendBankChange(
    desk,
    `/${id}/user-settings`,
    { method: 'DELETE' },
    why => `Reset failed: ${why}`,
  )
  if (!row) return
  patchLayout(desk, layoutOf(desk, row), id)
  showToast('Reset to default', { type: 'success' })
}
