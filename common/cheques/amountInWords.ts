const UNITS = [
  ...['', 'One', 'Two', 'Three', 'Four', 'Five', 'Six', 'Seven', 'Eight', 'Nine', 'Ten', 'Eleven', 'Twelve'],
  ...['Thirteen', 'Fourteen', 'Fifteen', 'Sixteen', 'Seventeen', 'Eighteen', 'Nineteen'],
]
const TENS = ['', '', 'Twenty', 'Thirty', 'Forty', 'Fifty', 'Sixty', 'Seventy', 'Eighty', 'Ninety']
const GROUPS = ['', 'Thousand', 'Million', 'Billion', 'Trillion']

/** Above it a number no longer holds every cent. */
export const LARGEST_CHEQUE_AMOUNT = 9_999_999_999_999.99

const figures = new Intl.NumberFormat('en-US', { minimumFractionDigits: 2, maximumFractionDigits: 2 })
const joined = (words: readonly (string | undefined)[], by = ' ') => words.filter(Boolean).join(by)

/** "1,234.50"; empty for what is no number. */
export function formatChequeAmount(amount: string | number): string {
  return Number.isFinite(Number(amount)) ? figures.format(Number(amount)) : ''
}

/** Empty for what is no amount. Read off the figures, since a bank returns a cheque on which the two differ. */
export function amountToWords(amount: string | number | null | undefined): string {
  const value = Number(amount)
  if (String(amount ?? '').trim() === '' || !(value >= 0 && value <= LARGEST_CHEQUE_AMOUNT)) return ''
  const [rupees = 0, cents = 0] = formatChequeAmount(value).replaceAll(',', '').split('.').map(Number)
  return `${numberToWords(rupees)} Rupees${cents > 0 ? ` and ${numberToWords(cents)} Cents` : ''} Only`
}

function numberToWords(whole: number): string {
  const groups = GROUPS.map((name, index) => {
    const group = Math.floor(whole / 1000 ** index) % 1000
    return group ? joined([hundredsToWords(group), name]) : ''
  })
  return joined(groups.reverse()) || 'Zero'
}

function hundredsToWords(group: number): string {
  const [hundreds, rest] = [Math.floor(group / 100), group % 100]
  return joined([
    hundreds ? `${UNITS[hundreds]} Hundred` : '',
    UNITS[rest] ?? joined([TENS[Math.floor(rest / 10)], UNITS[rest % 10]], '-'),
  ])
}

/** Never cuts a word. The last line takes all that is left, however long. */
export function splitWordsIntoLines(text: string, width = 38, count = 3): string[] {
  const words = text.split(' ')
  return Array.from({ length: count }, (_, index) => {
    const fits = (taken: number) => index === count - 1 || words.slice(0, taken).join(' ').length <= width
    let taken = 0
    while (taken < words.length && fits(taken + 1)) taken++
    return words.splice(0, taken).join(' ')
  })
}
