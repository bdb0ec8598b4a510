import { type ChequeBankRow, chequeLayoutSettingsPayload } from '../../../../common/cheques/layout'
import { saveFile } from '../../../documents/files'
import { showToast } from '../../../foundation/events'
import { confirmDialog } from '../../../ui/layers/confirmDialog'
import { activeLayoutOf, type Desk } from '../desk'
import { layoutOf, saveChequeLayout, sendBankChange } from './layouts'

// The list of banks is the platform owner's: only he is offered these, and the server checks it.

function show(desk: Desk, row: ChequeBankRow, message: string): void {
  const layout = layoutOf(desk, row)
  desk.set({ layouts: [...desk.get().layouts, layout], activeId: layout.id, isPickingBank: false })
  showToast(message, { type: 'success' })
}

export async function addChequeBank(desk: Desk): Promise<void> {
  const body = { name: `New Bank ${desk.get().layouts.length + 1}`, country: 'Sri Lanka' }
  const row = await sendBankChange(desk, '', { body })
  if (!row) return
  show(desk, row, 'Bank created')
  desk.set({ isEditingLayout: true })
}

export async function duplicateChequeBank(desk: Desk): Promise<void> {
  const layout = activeLayoutOf(desk.get())
  const made = await sendBankChange(desk, '', {
    body: { name: `${layout.name} (Copy)`, country: layout.country },
  })
  const body = { cheque_settings: chequeLayoutSettingsPayload(layout) }
  const row = made && (await sendBankChange(desk, `/${made.id}/settings`, { method: 'PUT', body }))
  if (row) show(desk, row, 'Bank duplicated')
}

export async function saveBankName(desk: Desk): Promise<void> {
  const { id, name } = activeLayoutOf(desk.get())
  if (!name.trim()) return
  const call = { method: 'PUT', body: { name: name.trim() } } as const
  if (await sendBankChange(desk, `/${id}`, call, why => `Name save failed: ${why}`))
    showToast('Bank name saved', { type: 'success' })
}

/** What was fitted is saved, however the editor is left. */
export function finishLayoutEditing(desk: Desk): void {
  desk.set({ isEditingLayout: false })
  if (desk.account?.isPlatformOwner) void saveBankName(desk)
  void saveChequeLayout(desk, activeLayoutOf(desk.get()))
}

export async function deleteChequeBank(desk: Desk): Promise<void> {
  if (desk.get().layouts.length < 2) return showToast('At least one bank is required')
  const { id, name } = activeLayoutOf(desk.get())
  if (!(await confirmDialog({ title: `Delete bank "${name}"?`, confirm: 'Delete', danger: true }))) return
  if (!(await sendBankChange(desk, `/${id}`, { method: 'DELETE' }))) return
  const layouts = desk.get().layouts.filter(layout => layout.id !== id)
  desk.set({ layouts, activeId: layouts[0]?.id ?? '' })
  showToast('Bank deleted', { type: 'success' })
}

export const exportChequeLayouts = (desk: Desk) =>
  saveFile(
    new Blob([JSON.stringify(desk.get().layouts, null, 2)], { type: 'application/json' }),
    'cheque_banks.json',
  )
