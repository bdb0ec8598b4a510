/*
 * Checks the settings and the memory of the product form against the browser's own localStorage.
 * The settings are stored broken or in part and read back cleaned, then drive the walk of the
 * Enter key over real input elements. Drafts and last selections are saved under one signed-in
 * person and read under others.
 */
import { beforeEach, expect, test, vi } from 'vitest'
import { authService } from '../../../auth/authService'
import { person } from '../../../auth/testing'
import { lsColon } from '../../../foundation/slot'
import { restoreSettings } from '../../../storage/database/settingsCopy'
import { cutPowerAfter } from '../../../storage/testing'
import {
  clearProductAddFormDraft,
  getLastSelections,
  getProductAddFormDraft,
  saveLastSelections,
  saveProductAddFormDraft,
} from './formMemory'
import {
  collectEnterOrderInputs,
  type EnterField,
  type FormInput,
  getAIFieldSettings,
  getFieldSettings,
  saveAIFieldSettings,
  saveFieldSettings,
} from './formSettings'

// The tests share one localStorage, and the first of them expects the defaults of an empty one.
beforeEach(() => localStorage.clear())

const key = lsColon('productFieldSettings')

test('settings that make no sense read as the usual ones', () => {
  const usual = getFieldSettings()
  expect(usual).toMatchObject({
    brand: true,
    stickerThreshold: 12,
    autoJumpEnabled: false,
    autoJumpQtyMs: 750,
  })
  // Each value fails in its own way: a threshold of 0 falls back to 12, a delay of 50 is raised to
  // the lowest allowed 200, and 'soon' is no number, so the usual 1500 stands.
  const stored = { brand: false, stickerThreshold: 0, autoJumpQtyMs: 50, autoJumpPriceMs: 'soon' }
  localStorage.setItem(
    key,
    JSON.stringify({ ...stored, enterFieldOrder: ['notes', 'x', 'supplier', 'notes'] }),
  )
  const read = getFieldSettings()
  expect(read).toMatchObject({
    brand: false,
    stickerThreshold: 12,
    autoJumpQtyMs: 200,
    autoJumpPriceMs: 1500,
  })
  // The unknown 'x' and the second 'notes' drop out. The fields not named follow in their usual
  // order, where 'brand' is the first one left after 'supplier'.
  expect(read.enterFieldOrder.slice(0, 3)).toEqual(['notes', 'supplier', 'brand'])
  expect(read.enterFieldOrder).toHaveLength(16)
  // Text that is no JSON has to read like an empty store, not throw.
  localStorage.setItem(key, '{')
  expect(getFieldSettings()).toEqual(usual)
  saveAIFieldSettings({ barcode: false })
  expect(getAIFieldSettings()).toMatchObject({ barcode: false, brand: true })
})

test('Enter walks the fields that are shown and can be filled', () => {
  const input = (fields: { disabled?: boolean; readOnly?: boolean } = {}): FormInput => {
    const element: FormInput = document.createElement('input')
    return Object.assign(element, fields)
  }
  const refs: Partial<Record<EnterField, FormInput>> = {
    supplier: input(),
    brand: input(),
    productName: input({ disabled: true }),
    quantity: input({ readOnly: true }),
    costPrice: input(),
    notes: input(),
    save: input(),
  }
  // Only two fields are named, so the others are appended behind them; brand is switched off and
  // must be missing from both walks.
  saveFieldSettings({ brand: false, enterFieldOrder: ['save', 'notes'] })
  const walk = (showAdvancedDetails: boolean) =>
    collectEnterOrderInputs({ fieldSettings: getFieldSettings(), showAdvancedDetails, refs })
  // Notes count as an advanced detail and appear only in the second walk. The disabled product
  // name and the read-only quantity are passed over in both, as are fields without an element in
  // refs.
  expect(walk(false)).toEqual([refs.save, refs.supplier, refs.costPrice])
  expect(walk(true)).toEqual([refs.save, refs.notes, refs.supplier, refs.costPrice])
})

test('what one user enters is never shown to another, or in another branch', () => {
  const user = vi.spyOn(authService, 'user', 'get').mockReturnValue(person())
  saveProductAddFormDraft({ productName: 'Soap' })
  saveLastSelections({ brand: 'Lux' })
  // The user's id and the branch are both part of the storage key, so changing either one leads to
  // an empty place.
  for (const other of [{ id: 8 }, { branch_id: 11 }]) {
    user.mockReturnValue(person(other))
    expect([getProductAddFormDraft(), getLastSelections()]).toEqual([null, {}])
  }
  user.mockReturnValue(person())
  expect([getProductAddFormDraft(), getLastSelections()]).toEqual([{ productName: 'Soap' }, { brand: 'Lux' }])
  clearProductAddFormDraft()
  expect(getProductAddFormDraft()).toBeNull()
})

test('a product that was saved right before a power cut is not in the form again', async () => {
  saveProductAddFormDraft({ productName: 'Soap' })
  // The emptied draft is the later one, so it must come back after the restore, not 'Soap' from an
  // older copy.
  await cutPowerAfter(() => saveProductAddFormDraft({ productName: '' }))
  await restoreSettings()
  expect(getProductAddFormDraft()).toEqual({ productName: '' })
})
