import { type Bank, matchKnownBank } from '../../../../common/banks/knownBanks'
import { plainText } from '../../../../common/text/cleanText'

/** So that there is a choice without a network too. */
const DEFAULT_SUPPLIER_BANKS = [
  'Commercial Bank',
  "People's Bank",
  'Bank of Ceylon',
  'Hatton National Bank',
  'Sampath Bank',
  'Nations Trust Bank',
  'Seylan Bank',
  'National Development Bank',
  'DFCC Bank',
  'Union Bank',
  'Pan Asia Bank',
  'Amana Bank',
  'Standard Chartered Bank',
  'HSBC',
  'Cargills Bank',
]

/** The server's bank of this name. A built-in name also finds it under its longer one: "HSBC Sri Lanka". */
export function findBank(banks: readonly Bank[], name: string): Bank | undefined {
  const same = banks.find(bank => plainText(bank.name) === plainText(name))
  if (same || !DEFAULT_SUPPLIER_BANKS.includes(name)) return same
  const known = matchKnownBank(name)
  return banks.find(bank => bank.name === known || bank.name.startsWith(`${name} `))
}

/** The choice that stands for a saved name; undefined for a bank that has to be typed. */
export function findBankChoice(banks: readonly Bank[], name: string): string | undefined {
  const names = [...banks.map(bank => bank.name), ...DEFAULT_SUPPLIER_BANKS]
  return names.find(choice => plainText(choice) === plainText(name))
}

/** The server's banks and the built-in ones, each bank once. The one that is `chosen` keeps its name. */
export function listBankChoices(banks: readonly Bank[], chosen: string): string[] {
  const listed = banks.filter(bank => bank !== findBank(banks, chosen)).map(bank => bank.name)
  const missing = DEFAULT_SUPPLIER_BANKS.filter(name => !findBank(banks, name))
  return [...new Set([...listed, ...missing, chosen])].filter(Boolean).sort((a, b) => a.localeCompare(b))
}
