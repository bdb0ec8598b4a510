/*
 * Checks in a real browser that the template page shows a locally stored design before the server
 * has answered, and keeps it once the answer is in.
 */
import { expect, test } from 'vitest'
import { page } from 'vitest/browser'
import { createDefaultTemplateV2 } from '../../../../common/labels/factories'
import { fakeServer, newToken, type Reply, signIn } from '../../../auth/testing'
import { saveTemplateV2 } from '../../../data/labels/templateStore'
import { setTokenSource } from '../../../foundation/api'
import { show } from '../../../ui/testing'
import { BarcodeSettingsV2 } from './BarcodeSettingsV2'

const design = (template_name: string) => ({ ...createDefaultTemplateV2(), template_name })

test('the designs of this device are listed while the server hangs, and those of the server join them', async () => {
  const server = fakeServer()
  signIn()
  setTokenSource(newToken)
  // Offline just for the save. The server's answer below holds Shelf alone, so Bag can only come
  // from this device.
  server.isOnline = false
  await saveTemplateV2(design('Bag'))
  server.isOnline = true
  const stored: Reply = { body: [{ ...design('Shelf'), id: 'shelf' }] }
  // The promise runs its callback at once, so `answer` is already the real one when it is called.
  let answer = () => {}
  const hanging = new Promise<Reply>(resolve => {
    answer = () => resolve(stored)
  })
  server.routes['barcode/templates-v2'] = () => hanging
  show(<BarcodeSettingsV2 />)
  await expect.element(page.getByRole('heading', { name: 'Bag' })).toBeVisible()
  answer()
  await expect.element(page.getByRole('heading', { name: 'Shelf' })).toBeVisible()
  await expect.element(page.getByRole('heading', { name: 'Bag' })).toBeVisible()
})
