/*
 * Shows the printers tab in a browser with one stored network printer and follows it from its card
 * to the receipt choice of the device.
 */
import { expect, test } from 'vitest'
import { page } from 'vitest/browser'
import { signIn } from '../../../auth/testing'
import { aboutServer } from '../../../foundation/aboutServer'
import { fill, row } from '../../../storage/commits/testing'
import { withoutOfflineDB } from '../../../storage/testing'
import { show } from '../../../ui/testing'
import { readChoice } from '../printerChoice'
import { PrintersTabPanel } from './PrintersTabPanel'

test('the default printer takes the receipts of this device, and one on which the server does not print says who can change that', async () => {
  await withoutOfflineDB()
  signIn()
  const kitchen = { printer_name: 'Kitchen', printer_type: 'network', connection_string: '192.168.1.50:9100' }
  await fill({ tables: [row('pos_v3_printers', 3, { ...kitchen, created_by: 7 })] })
  aboutServer.write({ network_printers: { addresses: '192.168.1.0/27, 10.0.0.7', ports: [9100, 9109] } })
  show(<PrintersTabPanel />)
  const card = page.getByRole('listitem', { name: 'Kitchen' })
  await expect.element(card).toHaveTextContent('Whoever runs it adds it to NETWORK_PRINTERS')
  await card.getByRole('button', { name: 'Set as default' }).click()
  await expect.element(page.getByText('Kitchen (Network)')).toBeVisible()
  // The choice is kept as text, here the id 3 of the row filled in above.
  expect(readChoice('receipt')).toBe('3')
})
