/*
 * Takes the settings of a device through `localStorage`, which is emptied before each test so that
 * each begins like a new device. Some tests first store a record directly, as an earlier visit
 * would have left it, and then ask the functions what they make of it. The later ones do the same
 * for discounts, warranty templates and the right to use a register, which depends on the device's
 * stored id and on the general settings.
 */
import { beforeEach, describe, expect, test } from 'vitest'
import { canUseRegisterOnThisDevice, getOrCreatePosDeviceId, getPosDeviceInfo } from './device'
import { deviceSetting } from './deviceSetting'
import { onAppEvent } from './events'
import {
  getGeneralSettings,
  getStartupPage,
  migrateGeneralSettings,
  setGeneralSettings,
} from './generalSettings'
import {
  addCustomWarrantyTemplate,
  getSavedItemDiscount,
  removeCustomWarrantyTemplate,
  setSavedItemDiscount,
} from './savedItemSettings'
import { lsColon } from './slot'

beforeEach(() => localStorage.clear())

/**
 * The key must pass through `lsColon` as well, or the record would lie outside the slot that the
 * settings are read from.
 */
const store = (key: string, value: unknown) => localStorage.setItem(lsColon(key), JSON.stringify(value))

// The text "12" and the number 12 must stay apart: the text is stored with its quotes, while
// "grid" needs none.
test.each([['grid'], ['12'], [12], [false], [{ columns: ['name'] }]])('a setting gives back %j', value => {
  const setting = deviceSetting('sample', stored => stored ?? 'usual')
  expect(setting.read()).toBe('usual')
  setting.write(value)
  expect(setting.read()).toEqual(value)
  // The very same object has to come back, because React compares snapshots by identity and would
  // otherwise render again and again.
  expect(setting.read()).toBe(setting.read())
})

describe('general settings', () => {
  test('are the defaults under what is stored, and unknown fields survive a change', () => {
    store('generalSettings', { saveReceiptCopy: 2 })
    const heard: unknown[] = []
    const stop = onAppEvent('generalSettingsChanged', ({ settings }) => heard.push(settings))
    const saved = setGeneralSettings({ recheckCompletedBill: true })
    stop()
    expect(saved).toMatchObject({ saveReceiptCopy: 2, recheckCompletedBill: true, roundBillDiscount: true })
    expect(heard).toEqual([saved])
    expect(getGeneralSettings()).toEqual(saved)
    // A record that cannot be parsed counts as none: `recheckCompletedBill`, saved as true just
    // before, is back at its default.
    localStorage.setItem(lsColon('generalSettings'), '{broken')
    expect(getGeneralSettings()).toMatchObject({ recheckCompletedBill: false, startupPage: 'dashboard' })
  })

  test('the shared register is switched off once, and a later choice stays', () => {
    store('generalSettings', { skipCashRegistry: true, startupPage: 'pos' })
    migrateGeneralSettings()
    expect(getGeneralSettings()).toMatchObject({ skipCashRegistry: false, startupPage: 'pos' })
    setGeneralSettings({ skipCashRegistry: true })
    // The second run finds the same `true` as the first did and must leave it, so the value alone
    // cannot decide whether to switch it off.
    migrateGeneralSettings()
    expect(getGeneralSettings().skipCashRegistry).toBe(true)
  })

  test('the start page of the reports wins, as long as there is such a page', () => {
    store('generalSettings', { startupPage: 'reports' })
    store('reportPreferences', { startupPage: 'pos' })
    expect(getStartupPage()).toBe('pos')
    store('reportPreferences', { startupPage: 'gone' })
    expect(getStartupPage()).toBe('reports')
  })
})

test('discounts are remembered per product until they are taken back', () => {
  // The text "12.5" comes back as a number, and the product 7 is found under "7" too. A discount
  // that is no number, such as "none", reads as 0, as does a missing product.
  setSavedItemDiscount(7, '12.5')
  setSavedItemDiscount(8, 3)
  setSavedItemDiscount(8, 'none')
  expect([getSavedItemDiscount('7'), getSavedItemDiscount(8), getSavedItemDiscount(null)]).toEqual([
    12.5, 0, 0,
  ])
})

test('the newest twelve warranty templates stay, each once', () => {
  // The thirteenth template pushes out "1 months". Adding " 5 MONTHS " then replaces "5 months",
  // whatever its case and outer spaces, and moves it to the front, so the count stays at twelve.
  for (let month = 1; month <= 13; month++) addCustomWarrantyTemplate(`${month} months`)
  const templates = addCustomWarrantyTemplate(' 5 MONTHS ')
  expect(templates).toHaveLength(12)
  expect(templates.slice(0, 2)).toEqual(['5 MONTHS', '13 months'])
  expect(removeCustomWarrantyTemplate('5 months')).not.toContain('5 MONTHS')
  expect(addCustomWarrantyTemplate('x'.repeat(70))[0]).toHaveLength(60)
})

describe('a register', () => {
  // Only the part of the name before " · " reaches the message, here "Windows".
  const elsewhere = { opened_device_id: 'other', opened_device_name: 'Windows · Mozilla', register_number: 3 }
  const refusal = (register: Parameters<typeof canUseRegisterOnThisDevice>[0]) => {
    const answer = canUseRegisterOnThisDevice(register)
    return answer.ok ? 'usable' : answer.message
  }

  test('opened on another device says where', () => {
    expect(refusal(elsewhere)).toBe(
      'Cash register 3 is open on another device (Windows). Continue on that device, or ask an owner/admin to open this register here.',
    )
    expect(refusal({ opened_device_id: 'other' })).toMatch(/^This cash register is open on another device\. /)
    expect(refusal(null)).toMatch(/^Cash register not found/)
  })

  test('is usable here by its device, its owner, without a device and when all share one', () => {
    // A blank id counts as none and is replaced by a new one, which must then stay the same.
    localStorage.setItem('tavro_pos_device_id', '  ')
    const id = getOrCreatePosDeviceId()
    expect(id).toMatch(/^[0-9a-f-]{36}$/)
    expect(getOrCreatePosDeviceId()).toBe(id)
    expect(refusal(getPosDeviceInfo())).toBe('usable')
    // A register that names no device is usable everywhere; otherwise no device could match it.
    expect(refusal({ opened_device_id: ' ' })).toBe('usable')
    expect(canUseRegisterOnThisDevice(elsewhere, { isOwnerOrAdmin: true }).ok).toBe(true)
    setGeneralSettings({ skipCashRegistry: true })
    expect(refusal(elsewhere)).toBe('usable')
  })
})
