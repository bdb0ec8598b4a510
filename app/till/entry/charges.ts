import { formatRupeesCompact, TOO_LARGE_RUPEES } from '../../../common/money'
import { deviceSetting } from '../../foundation/deviceSetting'
import { logCaughtError } from '../../foundation/errors/logCaughtError'
import type { TableRow } from '../../storage/database/schema'
import { getRecentTablesByBranch } from '../../storage/reads/rows'
import { putAtEnd } from '../cart/bill'
import { buildChargeLine, chargeNameOf } from '../cart/newLines'
import { showTillFault, showTillToast } from '../screen/feedback'
import { changeBill, type Till } from '../screen/tillStore'
import { notifyPosEvent } from './notifyPosEvent'

const MOST_RECENT = 5
/** One list for the whole device; the key carries no slot. */
const recentNames = deviceSetting('tavro_recent_charge_names', stored => {
  const names = Array.isArray(stored) ? stored.map(name => String(name ?? '').trim()) : []
  return names.filter(Boolean).slice(0, MOST_RECENT)
})
/** Names come up again and again: the newest lines know them all. */
const LINES_READ = 2000

const isSameName = (a: string, b: string) => a.toLowerCase() === b.toLowerCase()

export const readRecentChargeNames = recentNames.read

const storeRecentNames = (names: readonly string[]) => recentNames.write(names.slice(0, MOST_RECENT))

function rememberChargeName(name: string): void {
  storeRecentNames([name, ...readRecentChargeNames().filter(known => !isSameName(known, name))])
}

/** The distinct names of the charges among stored sale lines, the newest first. */
function chargeNamesFromSaleItems(newestFirst: readonly TableRow[]): string[] {
  return [...new Set(newestFirst.map(row => chargeNameOf(row.product_name)).filter(Boolean))]
}

/** Every name charged before, in order. A device without recent names takes them from its sales. */
export async function loadChargeNames(till: Till): Promise<string[]> {
  try {
    const rows = await getRecentTablesByBranch('sale_items', Number(till.scope.branch_id), LINES_READ)
    const names = chargeNamesFromSaleItems(rows)
    if (readRecentChargeNames().length === 0 && names.length > 0) {
      storeRecentNames(names.filter((name, i) => names.findIndex(other => isSameName(other, name)) === i))
    }
    return names.sort()
  } catch (error) {
    logCaughtError('[ChargeSuggestions] Error loading suggestions', error, { level: 'error' })
    return []
  }
}

/** Adds a named amount to the end of the bill. False when something is missing. */
export function addCharge(till: Till, typedName: string, amount: number | null): boolean {
  const name = typedName.trim()
  if (!name || !amount || amount <= 0 || amount >= TOO_LARGE_RUPEES) {
    showTillFault(name ? 'Please enter a valid charge amount' : 'Please enter a charge name')
    return false
  }
  changeBill(till, bill => putAtEnd(bill, buildChargeLine(name, amount)))
  rememberChargeName(name)
  notifyPosEvent(till, 'charge', name, amount)
  showTillToast(`Charge "${name}" added: ${formatRupeesCompact(amount)}`)
  return true
}
