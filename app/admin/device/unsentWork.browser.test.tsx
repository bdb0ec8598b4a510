/*
 * Checks that clearing the database and restoring a backup both stop at unsent work. A supplier
 * saved by a cashier waits in the outbox while each screen is tried twice. The cashier gets only
 * advice, without a dialog to confirm; after the second sign-in a confirmation appears, and
 * cancelling it must keep the entry.
 */
import { expect, test, vi } from 'vitest'
import { page, userEvent } from 'vitest/browser'
import { person, shop, signIn } from '../../auth/testing'
import { saveRecords } from '../../data/records/saveRecords'
import { openShop } from '../../data/sales/testing'
import { BackupSection } from '../../settings/backup/BackupSection'
import { createOfflineBackup } from '../../settings/backup/createBackup'
import { getAll } from '../../storage/reads/queries'
import { show } from '../../ui/testing'
import { OfflineDbViewer } from './OfflineDbViewer'

const press = (name: string) => page.getByRole('button', { name, exact: true }).click()

async function clear() {
  await press('Clear')
  // This confirms the viewer's ordinary question. The one about unsent work comes after it, with a
  // button of its own wording.
  await page.getByRole('alertdialog').getByRole('button', { name: 'Clear' }).click()
}

async function restore(backup: Blob) {
  // In place of the device's choice of files.
  vi.spyOn(HTMLInputElement.prototype, 'click').mockImplementationOnce(() => {})
  await press('Restore from backup file')
  // The body stands in only because the query may give null by its type.
  const input = document.querySelector('input[type=file]') ?? document.body
  await userEvent.upload(input, new File([backup], 'backup.json', { type: 'application/json' }))
}

test.each([
  ['Clear', <OfflineDbViewer key="" user={person(shop)} />, clear, 'Clear and lose them'],
  ['Restore', <BackupSection key="" />, restore, 'Restore'],
])(
  '%s: an owner may give up unsent work, and staff read what to do',
  async (_name, screen, replace, verb) => {
    await openShop()
    // Made before the supplier exists, so the backup does not hold it. `clear` takes no argument
    // and ignores the file.
    const { file } = await createOfflineBackup()
    signIn({ ...shop, role: 'cashier', is_owner: false })
    await saveRecords(records => records.create('suppliers', { supplier_name: 'Siri' }))
    show(screen)
    await replace(file)
    await expect.element(page.getByText(/let it sync and try again.* ask an owner or admin/)).toBeVisible()
    await expect.element(page.getByRole('alertdialog')).not.toBeInTheDocument()

    signIn()
    await replace(file)
    await expect.element(page.getByRole('alertdialog').getByRole('button', { name: verb })).toBeVisible()
    await press('Cancel')
    // The one entry is the supplier from above: neither the refusal nor the cancelled dialog may
    // touch it.
    expect(await getAll('outbox')).toHaveLength(1)
  },
)
