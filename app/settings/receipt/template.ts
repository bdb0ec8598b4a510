import type { PaperWidth } from '../../../common/receipt/paper'
import {
  defaultReceiptFooter,
  normalizeReceiptSettings,
  type ReceiptSettings,
  type StoredReceiptSettings,
} from '../../../common/receipt/receiptSettings'
import { firstText } from '../../../common/text/cleanText'
import type { Logo } from './logo'

/** The template as its form holds and saves it: a logo that is switched off is still there. */
export type Template = Omit<ReceiptSettings, keyof Logo | 'paper_width'> & Logo & { paper_width: PaperWidth }

/** What stands on a receipt where nobody has written anything else. */
export interface BranchDefaults {
  name: string
  address: string
  phone: string
  shopName: string
}

export function toTemplate(stored: StoredReceiptSettings | null, branch: BranchDefaults): Template {
  const read = normalizeReceiptSettings({
    ...stored,
    logo_print_width: Number(stored?.logo_print_width) || null,
    qr_size: Number(stored?.qr_size) || null,
  })
  return {
    ...read,
    business_name: read.business_name || branch.name,
    business_address: read.business_address || branch.address,
    business_phone: read.business_phone || branch.phone,
    footer_message: read.footer_message || defaultReceiptFooter(branch.shopName),
    logo_data: stored?.logo_data ?? null,
    logo_preview: firstText(stored?.logo_preview) || null,
    logo_original_dataurl: firstText(stored?.logo_original_dataurl) || null,
    paper_width: read.paper_width ?? 80,
  }
}
