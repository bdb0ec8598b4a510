/*
 * Runs the price rules on sequences of steps written as short text and compares the figures they
 * end with. The same small parser reads the steps and the expected figures, so both use the short
 * names of one table. Each step receives the result of the one before, including the marks of what
 * was typed last, so the order of steps within a case matters.
 */
import { expect, test } from 'vitest'
import { EMPTY_VALUES, NO_MARKS } from '../state/values'
import { costToBook, lastPriceChoice, type Prices, priceChange, saleChoice } from './priceRules'

const FIELDS = {
  qty: 'quantity',
  total: 'totalCost',
  cost: 'costPrice',
  profit: 'profit',
  sale: 'sellingPrice',
  shown: 'displayPrice',
  above: 'displayProfitPercent',
  foreign: 'foreignCost',
  rate: 'currencyRate',
  packets: 'qtyInBill',
  each: 'qtyPerPacket',
} as const

function read(pair: string) {
  // "cost=" gives an empty text, which as a step clears the field and as an expectation demands an
  // empty one. For "Rs", "last=" and "offered=" the lookup finds no field, so those steps must be
  // handled before the name is used.
  const [name, text = ''] = pair.split('=')
  return [FIELDS[name as keyof typeof FIELDS], text] as const // the table below uses no other names
}

const soap = { ...EMPTY_VALUES, costPrice: '90', sellingPrice: '120' }
/**
 * The opened product supplies the price to return to: typing a profit of 50 and clearing it brings
 * back 120.
 */
const edited = { ...soap, isEdit: true, opened: soap }

/** "cost=80 Rs sale=100": each figure is typed key by key over what stood in its field. */
function enter(steps: string, start: Partial<Prices> = {}): Prices {
  // The start values are spread last, so that a case can override the defaults, isEdit among them.
  let prices: Prices = { ...EMPTY_VALUES, ...NO_MARKS, isEdit: false, ...start }
  for (const step of steps.split(' ')) {
    const [name, text] = read(step)
    // The mode, the last price and an offer arrive whole, in one change. Other figures grow by one
    // character, so "sale=100" passes through 1, 10 and 100, and each half-typed figure must leave
    // the rules able to go on. An empty text still makes one change.
    if (step === 'Rs') prices = priceChange('profitMode', 'amount')(prices)
    else if (step.startsWith('last=')) prices = lastPriceChoice(Number(text))(prices)
    else if (step.startsWith('offered=')) prices = saleChoice(Number(text))(prices)
    else
      for (let keys = Math.min(1, text.length); keys <= text.length; keys++)
        prices = priceChange(name, text.slice(0, keys))(prices)
  }
  return prices
}

// In "profit=20 cost=80" the 8 first gives a sale price of 10.00, and the 80 then replaces it with
// 100.00, because a calculated price is not marked as typed. In "cost=80 profit=150" the formula
// ends at -160, which is lifted to the cost of 80.00.
test.each<[string, string, Partial<Prices>?]>([
  // Any two give the third, in any order, and both stay as they were typed.
  ['cost=80 sale=100', 'cost=80 sale=100 profit=20.00'],
  ['sale=100 cost=80', 'cost=80 sale=100 profit=20.00'],
  ['cost=80 profit=20', 'cost=80 profit=20 sale=100.00'],
  ['profit=20 cost=80', 'cost=80 profit=20 sale=100.00'],
  ['sale=100 profit=20', 'sale=100 profit=20 cost=80.00 total=80.00'],
  ['qty=5 profit=20 sale=100', 'sale=100 profit=20 cost=80.00 total=400.00'],
  ['Rs profit=25 sale=100', 'profit=25 cost=75.00'],
  ['cost=50 sale=200 Rs', 'profit=150.00'],
  ['cost=80 profit=25 Rs', 'profit=25 sale=105.00'],
  ['cost=80 sale=100 profit=50', 'cost=80 sale=100 profit=50'],
  ['cost=80 profit=20 sale=160', 'cost=80 sale=160 profit=50.00'],
  ['cost=80 sale=100 sale= profit=50', 'sale=160.00'],
  ['sale=100 cost=80 cost= sale=120', 'sale=120 cost= profit='],
  ['cost=80 profit=150', 'sale=80.00'],
  ['cost=100 sale=80', 'profit=-25.00'],
  ['cost=1,250 sale=2,500.00', 'cost=1,250 total=1250.00 profit=50.00'],
  ['cost=12,50 qty=4', 'total=50.00'],
  // Of total and average, the one typed last stays.
  ['total=1000 qty=4', 'total=1000 cost=250.00'],
  ['total=1000 cost=250 qty=5', 'total=1250.00 cost=250'],
  ['total=1000 sale=500 qty=4', 'cost=250.00 profit=50.00'],
  ['total=1000 profit=50 qty=4', 'profit=50 sale=500.00'],
  ['qty=4 total=1000 total=', 'cost='],
  ['total=72 packets=3 each=12', 'qty=36 cost=2.00', { packetMode: true }],
  ['packets=3 each=12 packets=', 'qty=', { packetMode: true }],
  [
    'profit=50 foreign=1,250 rate=3.5 qty=2',
    'cost=4375.00 total=8750.00 sale=8750.00',
    { foreignMode: true },
  ],
  ['foreign=10 rate=3 rate= sale=100 profit=20', 'cost= total=', { foreignMode: true }],
  ['sale=200 shown=250', 'above=25.00'],
  ['sale=200 shown=250 shown=', 'above='],
  ['sale=200 above=10 sale=300', 'above=10 shown=330.00'],
  ['shown=150 cost=80 profit=20', 'shown=150 above=50.00'],
  ['cost=100 last=90', 'sale=100.00 profit=0.00'],
  ['cost=80 last=90 profit=50', 'sale=160.00'],
  ['last=100 profit=20', 'sale=100.00 cost=80.00'],
  ['profit=20', 'sale=100 cost=80.00', { sellingPrice: '100' }],
  ['cost=80 offered=70 profit=50', 'sale=80.00'],
  ['cost=80 sale=100 shown=110', 'total= profit= above=10.00', { isEdit: true }],
  ['profit=50', 'sale=180.00 cost=90', edited],
  ['profit=50 Rs', 'sale=140.00 cost=90', edited],
  ['profit=50 profit=', 'sale=120 cost=90', edited],
  ['profit=50 cost=120', 'sale=240.00 profit=50', edited],
  ['profit=50 sale=130 cost=120', 'sale=130 profit=', edited],
])('%s gives %s', (steps, figures, start) => {
  // Only the figures named in the second column are compared; others may change without failing
  // the case.
  expect(enter(steps, start)).toMatchObject(Object.fromEntries(figures.split(' ').map(read)))
})

test('a profit of 100 % has no price', () => {
  // 80 / (1 - 100 / 100) is infinite, so the earlier 100.00 stays. The change is made in one step,
  // since typing 1 and 10 on the way would already have moved the price.
  expect(priceChange('profit', '100')(enter('cost=80 profit=20')).sellingPrice).toBe('100.00')
})

// 10,000 / 3,000 shows as 3.33 but is booked with six decimals while the total was set last.
// Typing 3.3 makes the average the given figure, so it is booked as typed.
test.each([
  ['total=10000 qty=3000', 3.333333],
  ['total=10000 qty=3000 cost=3.3', 3.3],
  ['qty=3 cost=3.33', 3.33],
  ['qty=3', null],
])('%s books each piece at %s', (steps, cost) => {
  expect(costToBook(enter(steps))).toBe(cost)
})
