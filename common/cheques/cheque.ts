import { formatSlDateYmd, isCalendarDay } from '../time/time'
import { amountToWords, formatChequeAmount, splitWordsIntoLines } from './amountInWords'
import { CHEQUE_FIELDS, type ChequeFieldKey, type ChequeLayoutSettings } from './layout'

/** One cheque, and which of its items are printed. */
export interface ChequePrintEntry {
  payee: string
  /** A decimal text; empty leaves words and figures to be written by hand. */
  amount: string
  /** YYYY-MM-DD. */
  date: string
  date_style: string
  add_account_payee_line: boolean
  cross_cheque: boolean
  print_payee: boolean
  print_date: boolean
  print_amount: boolean
  print_words: boolean
}

export const USUAL_PAYEE = 'Cash'

export const createChequePrintEntry = (): ChequePrintEntry => ({
  payee: USUAL_PAYEE,
  amount: '',
  date: formatSlDateYmd(),
  date_style: 'ddmmyyyy',
  add_account_payee_line: false,
  cross_cheque: true,
  print_payee: true,
  print_date: true,
  print_amount: true,
  print_words: true,
})

function formatChequeDate(day: string, style: string): string {
  if (!isCalendarDay(day)) return ''
  const between = style === 'ddmmyyyy' ? '' : style === 'dd_mm_yyyy_spaced' ? ' ' : '/'
  return day.split('-').reverse().join(between)
}

const WORDS = ['amount_words_1', 'amount_words_2', 'amount_words_3'] as const

export interface ChequeText {
  key: ChequeFieldKey
  /** The middle one keeps its room and is not printed: the "20" of the year that the leaf shows already. */
  runs: [before: string, blank: string, after: string]
}

/** What stands on the leaf, for paper and preview alike. `inPlaceOfEmpty` fills the fields that would stay free. */
export function chequeTexts(
  cheque: ChequePrintEntry,
  layout: ChequeLayoutSettings,
  inPlaceOfEmpty: Partial<Record<ChequeFieldKey, string>> = {},
): ChequeText[] {
  // A leaf with two lines gets all the words on these two: a bank returns a cheque on which some are missing.
  const lines = WORDS.filter(key => layout.fields[key].visible)
  const words = splitWordsIntoLines(
    amountToWords(cheque.amount),
    layout.words_chars_per_line || 38,
    lines.length,
  )
  const wordsOf = (key: (typeof WORDS)[number]) => words[lines.indexOf(key)]
  const prefix = cheque.add_account_payee_line ? 'A/C Payee — ' : ''
  const items: Record<ChequeFieldKey, [isPrinted: boolean, text: string | undefined]> = {
    date: [cheque.print_date, formatChequeDate(cheque.date, cheque.date_style || 'ddmmyyyy')],
    payee: [cheque.print_payee, prefix + (cheque.payee || inPlaceOfEmpty.payee || '')],
    amount_words_1: [cheque.print_words, wordsOf('amount_words_1')],
    amount_words_2: [cheque.print_words, wordsOf('amount_words_2')],
    amount_words_3: [cheque.print_words, wordsOf('amount_words_3')],
    amount_figures: [cheque.print_amount, cheque.amount && formatChequeAmount(cheque.amount)],
    signature_note: [true, layout.fields.signature_note.text],
  }
  return CHEQUE_FIELDS.flatMap((key): ChequeText[] => {
    const [isPrinted, own] = items[key]
    const text = own || inPlaceOfEmpty[key]
    if (!isPrinted || !text || !layout.fields[key].visible) return []
    const hasBlank = key === 'date' && layout.year_20_preprinted
    return [
      { key, runs: hasBlank ? [text.slice(0, -4), text.slice(-4, -2), text.slice(-2)] : [text, '', ''] },
    ]
  })
}
