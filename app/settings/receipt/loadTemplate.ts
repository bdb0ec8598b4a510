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
import { type BranchDefaults, type Template, toTemplate } from './template'

export interface LoadedTemplate {
  template: Template
  branch: BranchDefaults
  businessId: number | null
  /** The server has answered. Whatever else is saved might replace a template that this device has never seen. */
  isCurrent: boolean
}

export async function loadReceiptSettings(): Promise<LoadedTemplate> {
  const user = await authService.getUser()
  const [answer, branch] = await Promise.all([
    fetchBusinessReceiptSettings(),
    loadBranchReceiptDefaults(user),
  ])
  const stored =
    answer?.template ??
    (await getBusinessReceiptSettings({ preferCache: true })) ??
    (await ofDefaultPrinter(user))
  const businessId = user?.business_id ?? null
  return { template: toTemplate(stored, branch), branch, businessId, isCurrent: answer !== null }
}

/** Before a business had one template, each printer had its own. */
async function ofDefaultPrinter(user: SessionUser | null): Promise<StoredReceiptSettings | null> {
  const printers = ownPrinterRows(await listRecords('pos_v3_printers'), user?.id ?? null)
  return readTemplate(printers.find(({ is_default }) => isSet(is_default))?.receipt_settings)
}

async function loadBranchReceiptDefaults(user: SessionUser | null): Promise<BranchDefaults> {
  const answer = user?.branch_id ? await businessBranchService.getBranch(user.branch_id) : null
  const branch = answer?.success ? answer.data : null
  const business = (await localBusinesses()).find(({ id }) => id === user?.business_id)
  const name = firstText(branch?.branch_name, user?.branch_name)
  return {
    name,
    address: firstText(branch?.address),
    phone: firstText(branch?.phone),
    shopName: firstText(business?.business_name, name),
  }
}
