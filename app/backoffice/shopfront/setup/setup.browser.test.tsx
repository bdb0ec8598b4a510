/*
 * Checks in a browser that the delivery form counts as unsaved only while a value differs from the
 * stored one, and that its save sends just the edited field.
 */
import { expect, test } from 'vitest'
import { page } from 'vitest/browser'
import type { ShopSettings } from '../../../../common/shop/settings'
import { fakeServer, signIn } from '../../../auth/testing'
import { hasUnsavedWork } from '../../../ui/layers/unsavedWork'
import { show } from '../../../ui/testing'
import { DeliverySetup } from './DeliverySetup'

test('a charge is saved without the options, which another device may have changed meanwhile', async () => {
  signIn()
  const settings = {
    business_id: 1,
    currency: 'LKR',
    packing_charge: 0,
    free_delivery_above: 0,
    delivery_options: [],
  } as Partial<ShopSettings> as ShopSettings
  const sent: object[] = []
  // Answers with the whole settings, the sent fields laid over them, since the form passes the
  // answer on as the new settings.
  fakeServer().routes['shopfront-manage/settings'] = ({ body }) => {
    sent.push(body)
    return { body: { ...settings, ...body } }
  }
  show(<DeliverySetup settings={settings} onSaved={() => {}} />)
  const charge = page.getByLabelText(/^Packing Charge/)
  await charge.fill('70')
  expect(hasUnsavedWork()).toBe(true)
  // 0 is the stored charge, so typing it back takes away the edit that 70 made.
  await charge.fill('0')
  await expect.poll(hasUnsavedWork).toBe(false)
  await charge.fill('50')
  await page.getByRole('button', { name: 'Save Delivery Settings' }).click()
  // A body that also held delivery_options would not equal this.
  await expect.poll(() => sent).toEqual([{ packing_charge: 50 }])
})
