/*
 * Reads and writes the dialog's device settings: last accounts, division choices and the unsaved
 * draft. Settings are keyed by business and branch, and the draft by user too. Stored values pass
 * through a cleaning function, so one that is damaged or out of range turns into a usable default.
 * The caller reads once when opening, then reports each change through note.
 */
import type { UserContext } from '../../../auth/scope'
import { deviceSetting } from '../../../foundation/deviceSetting'
import { copySettings } from '../../../storage/database/settingsCopy'
import type { DivisionChoices, Entry } from './entry/entry'
import { DAYS_GAP_PRESETS, FEWEST_PARTS, LONGEST_GAP_IN_DAYS, MOST_PARTS } from './entry/schedule'

const text = (stored: unknown) => String(stored ?? '')
const flag = (stored: unknown) => (stored === 1 ? 1 : 0)
/**
 * NaN fails both comparisons, so it is refused like a value out of range.
 */
const isWithin = (value: unknown, least: number, most: number): value is number =>
  typeof value === 'number' && value >= least && value <= most

/** What this device keeps from one opening of the dialog to the next, for each branch. */
export function rememberedFor({ business_id, branch_id, user_id }: UserContext, hasDraft: boolean) {
  const shop = `${business_id ?? 'na'}_${branch_id ?? 'na'}`
  const choice = <Value>(name: string, clean: (stored: unknown) => Value) =>
    deviceSetting(`supplierDetail.multiPay.${name}.${shop}`, clean)
  const from = deviceSetting(`accountsView.txForm.${shop}.from`, text)
  const to = deviceSetting(`accountsView.txForm.${shop}.to`, text)
  const isOn = choice('enabled', flag)
  const anchorEnd = choice('anchorEnd', flag)
  const gap = choice(
    'daysGap',
    stored => DAYS_GAP_PRESETS.find(({ value }) => value === stored)?.value ?? 'weekly',
  )
  // A stored 3.7 becomes 3 if it lies within the limits; anything outside them, or not a number,
  // becomes 2.
  const count = choice('splitCount', stored =>
    isWithin(stored, FEWEST_PARTS, MOST_PARTS) ? Math.floor(stored) : 2,
  )
  const days = choice('customDays', stored =>
    isWithin(stored, 1, LONGEST_GAP_IN_DAYS) ? Math.floor(stored) : 14,
  )
  const draftKey = `addTxDraft.${shop}_general_${user_id ?? 'na'}`
  // Object(null) is an empty object, so a cleared draft comes out of the cleaning as one without
  // fields.
  const draft = deviceSetting(draftKey, (stored): Partial<Entry> | null => Object(stored))

  return {
    lastAccounts: () => ({ from_account_id: from.read(), to_account_id: to.read() }),

    division: (): DivisionChoices => ({
      isOn: isOn.read() === 1,
      anchorEnd: anchorEnd.read() === 1,
      gap: gap.read(),
      count: count.read(),
      customDays: days.read(),
    }),

    /** A new transaction that this person has left unsaved, without its photos. */
    draft: () => (hasDraft ? draft.read() : null),

    dropDraft() {
      if (!hasDraft) return
      draft.write(null)
      void copySettings(draftKey)
    },

    // Mode, photos and scan are taken out first, so the draft is written without them. Accounts
    // and choices are written only when they differ from the entry before.
    note(before: Entry, { mode, photos, scan, ...entry }: Entry) {
      const { values, division } = entry
      if (mode === 'general' && hasDraft) draft.write(entry)
      if (values.from_account_id !== before.values.from_account_id) from.write(values.from_account_id)
      if (values.to_account_id !== before.values.to_account_id) to.write(values.to_account_id)
      const isNew = (name: keyof DivisionChoices) => division[name] !== before.division[name]
      if (isNew('isOn') && mode !== 'customer') isOn.write(division.isOn ? 1 : 0)
      if (isNew('anchorEnd')) anchorEnd.write(division.anchorEnd ? 1 : 0)
      if (isNew('gap')) gap.write(division.gap)
      // A count outside the limits, as may occur halfway through typing, is not kept, so the last
      // valid one survives for the next opening.
      if (isNew('count') && isWithin(division.count, FEWEST_PARTS, MOST_PARTS)) count.write(division.count)
      if (isNew('customDays') && isWithin(division.customDays, 1, LONGEST_GAP_IN_DAYS))
        days.write(division.customDays)
    },
  }
}
