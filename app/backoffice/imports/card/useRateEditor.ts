/*
 * Holds the state behind typing one rate of a card at a time. Opening fills the text from the
 * current rates, committing checks it and hands a patch to the caller's save, and both saving and
 * switching the clearance basis run through one shared task, whose busy state and fault the card
 * shows.
 */
import { useRef, useState } from 'react'
import type { LandedCostBreakdown, RatePatch, RowRateSettings } from '../../../../common/imports/landedCosts'
import { Refusal } from '../../../../common/refusal'
import { readTypedFigure } from '../../../../common/text/typedAmount'
import { useTask } from '../../../ui/form/useTask'

export type RateKind = 'original' | 'exchange' | 'clearance'
export type RateEditor = ReturnType<typeof useRateEditor>

/** The one rate of a card that is being typed, and its saving. */
export function useRateEditor(
  rates: RowRateSettings,
  costs: LandedCostBreakdown,
  save: ((values: RatePatch) => Promise<unknown>) | undefined,
) {
  const [edit, setEdit] = useState<{ kind: RateKind; text: string } | null>(null)
  const task = useTask()
  // A field that goes away loses the focus, and that must save nothing.
  const isOver = useRef(false)

  function show(next: typeof edit) {
    // The ref changes at once, while a commit from the last render still holds the old edit. A
    // blur caused by closing therefore finds the ref set and returns false.
    isOver.current = !next
    task.setFault('')
    setEdit(next)
  }

  function patchOf(kind: RateKind, rate: string): RatePatch {
    if (kind === 'exchange') return { exchangeRate: rate }
    if (kind === 'original') return { calculator: { originalRate: rate } }
    // A clearance rate belongs to the basis in force: with kg, "12" becomes { calculator: {
    // clearanceKgRate: "12" } }.
    return { calculator: costs.clearanceBasis === 'kg' ? { clearanceKgRate: rate } : { clearanceRate: rate } }
  }

  return {
    edit,
    isSaving: task.isBusy,
    fault: task.fault,
    open(kind: RateKind) {
      const { exchangeRate: exchange, calculator } = rates
      const now = { exchange, original: calculator.originalRate, clearance: costs.fallbackRate }
      show({ kind, text: String(now[kind] ?? '') })
    },
    type: (text: string) => setEdit(edit && { ...edit, text }),
    cancel: () => show(null),
    /** True when it is saved. */
    async commit(): Promise<boolean> {
      if (!edit || isOver.current) return false
      return task.run(async () => {
        // Text that cannot be read becomes NaN, fails the check below and is refused, so save is
        // not called.
        const rate = readTypedFigure(edit.text) ?? Number.NaN
        // Goods can come free of clearance, but no currency is worth nothing.
        const isValid = Number.isFinite(rate) && (edit.kind === 'clearance' ? rate >= 0 : rate > 0)
        if (!isValid) throw new Refusal('Enter a valid rate.')
        await save?.(patchOf(edit.kind, String(rate)))
        // Reached only after the save has succeeded; a refusal or a failed save leaves the field
        // open with its text.
        show(null)
      })
    },
    chooseBasis: (clearanceBasis: 'cbm' | 'kg') =>
      task.run(async () => {
        await save?.({ calculator: { clearanceBasis } })
        // Turning to kg without a kg rate opens an empty clearance field at once, so that the
        // missing rate is asked for.
        const lacksRate = clearanceBasis === 'kg' && !rates.calculator.clearanceKgRate
        show(lacksRate ? { kind: 'clearance', text: '' } : null)
      }),
  }
}
