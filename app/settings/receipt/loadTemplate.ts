/*
 * Gathers what the receipt settings form starts from: the saved template, the texts that stand in
 * for unwritten ones, and whether the server answered. The user is read first, since the usual
 * texts and the oldest source of a template depend on it. Stored data of whatever age then passes
 * through `toTemplate`, which fills the gaps.
 */
import { readTemplate, type StoredReceiptSettings } from '../../../common/receipt/receiptSettings'
import { firstText } from '../../../common/text/cleanText'
import { authService } from '../../auth/authService'
import { businessBranchService } from '../../auth/businesses'
import { localBusinesses } from '../../auth/businessList'
import type { SessionUser } from '../../auth/types'
import { listRecords } from '../../data/records/listRecords'
import { isSet, ownPrinterRows } from '../../printing/printers/printer'
import {
  fetchBusinessReceiptSettings,
  getBusinessReceiptSettings,
} from '../../printing/receipts/template/businessReceiptSettings'
import { type Template, toTemplate, type UsualTexts } from './template'

export interface LoadedTemplate {
  template: Template
  usual: UsualTexts
  businessId: number | null
  /** The server has answered. Whatever else is saved might replace a template that this device has never seen. */
  isCurrent: boolean
}

export async function loadReceiptSettings(): Promise<LoadedTemplate> {
  const user = await authService.getUser()
  // The two do not need each other, so they run side by side; a rejection of either rejects the
  // whole load.
  const [answer, usual] = await Promise.all([fetchBusinessReceiptSettings(), loadUsualTexts(user)])
  // Each source is asked only when the one before gave null or undefined. An answer from the
  // server without a template therefore still falls through to the cache, and `isCurrent` is true
  // all the same, because it looks at the answer and not at its template.
  const stored =
    answer?.template ??
    (await getBusinessReceiptSettings({ preferCache: true })) ??
    (await ofDefaultPrinter(user))
  const businessId = user?.business_id ?? null
  return { template: toTemplate(stored), usual, businessId, isCurrent: answer !== null }
}

/** Before a business had one template, each printer had its own. */
async function ofDefaultPrinter(user: SessionUser | null): Promise<StoredReceiptSettings | null> {
  // Without a default printer `find` gives undefined, and that is what `readTemplate` receives.
  const printers = ownPrinterRows(await listRecords('pos_v3_printers'), user?.id ?? null)
  return readTemplate(printers.find(({ is_default }) => isSet(is_default))?.receipt_settings)
}

async function loadUsualTexts(user: SessionUser | null): Promise<UsualTexts> {
  const answer = user?.branch_id ? await businessBranchService.getBranch(user.branch_id) : null
  const branch = answer?.success ? answer.data : null
  const business = (await localBusinesses()).find(({ id }) => id === user?.business_id)
  // Where both have a value to offer, the branch is named before the business.
  return {
    business_name: firstText(business?.business_name),
    business_address: firstText(branch?.address, business?.address),
    business_phone: firstText(branch?.phone, business?.phone),
    business_email: firstText(business?.email),
    business_tax_number: '',
    branch_name: firstText(branch?.branch_name, user?.branch_name),
  }
}
