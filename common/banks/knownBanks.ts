/** The banks of the country in the order that pickers offer them, each with the other names that people use for it. */
const BANK_ALIASES: Readonly<Record<string, readonly string[]>> = {
  'Bank of Ceylon (BOC)': ['bank of ceylon', 'boc'],
  "People's Bank": [],
  'Commercial Bank of Ceylon': ['commercial bank'],
  'Sampath Bank': [],
  'Hatton National Bank (HNB)': ['hatton national bank', 'hatton national', 'hnb'],
  'Seylan Bank': [],
  'DFCC Bank': ['dfcc'],
  'National Savings Bank (NSB)': ['national savings bank', 'nsb'],
  'NDB Bank': ['national development bank', 'ndb'],
  'Nations Trust Bank (NTB)': ['nations trust bank', 'nations trust', 'ntb'],
  'Union Bank of Colombo': [],
  'Pan Asia Banking Corporation': ['pan asia bank'],
  'Amana Bank': [],
  'Cargills Bank': [],
  'Standard Chartered Bank': [],
  'HSBC Sri Lanka': ['hsbc'],
  'Citibank N.A.': [],
  'Indian Bank': [],
  'State Bank of India': [],
  'Bank of China': [],
}

export const KNOWN_BANKS = Object.keys(BANK_ALIASES)

/** A bank of the server's list, which all businesses share. */
export interface Bank {
  id: number
  name: string
}

const normalizeBankText = (text: string) =>
  text
    .toLowerCase()
    .replace(/['’]/g, '')
    .replace(/[^a-z0-9]+/g, ' ')
    .trim()

/** The longest first, so that "Commercial Bank of Ceylon" is not also read as "Bank of Ceylon". */
const NAMES = Object.entries(BANK_ALIASES)
  .flatMap(([bank, aliases]) =>
    [bank, ...aliases].map(name => ({ bank, words: ` ${normalizeBankText(name)} ` })),
  )
  .sort((a, b) => b.words.length - a.words.length)

/** The one known bank that a text names; null when it names none or several. */
export function matchKnownBank(text: string): string | null {
  let rest = ` ${normalizeBankText(text)} `
  const named = new Set<string>()
  for (const { bank, words } of NAMES) {
    while (rest.includes(words)) {
      named.add(bank)
      rest = rest.replace(words, ' ')
    }
  }
  const [bank = null] = named
  return named.size === 1 ? bank : null
}
