import type { PaperWidth } from '../../../common/receipt/paper'
import {
  normalizeReceiptSettings,
  type ReceiptSettings,
  type StoredReceiptSettings,
} from '../../../common/receipt/receiptSettings'
import { firstText } from '../../../common/text/cleanText'
import type { Logo } from './logo'

/** The template as its form holds and saves it: a logo that is switched off is still there. */
export type Template = Omit<ReceiptSettings, keyof Logo | 'paper_width'> & Logo & { paper_width: PaperWidth }

/** What receipts of this branch say where nobody has written anything else. It is not stored: other branches say theirs. */
export type UsualTexts = Record<
  | 'business_name'
  | 'business_address'
  | 'business_phone'
  | 'business_email'
  | 'business_tax_number'
  | 'branch_name',
  string
>

export function toTemplate(stored: StoredReceiptSettings | null): Template {
  const read = normalizeReceiptSettings({
    ...stored,
    logo_print_width: Number(stored?.logo_print_width) || null,
    qr_size: Number(stored?.qr_size) || null,
  })
  return {
    ...read,
    logo_data: stored?.logo_data ?? null,
    logo_preview: firstText(stored?.logo_preview) || null,
    logo_original_dataurl: firstText(stored?.logo_original_dataurl) || null,
    paper_width: read.paper_width ?? 80,
  }
}
