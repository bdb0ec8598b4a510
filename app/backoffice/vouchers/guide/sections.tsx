/*
 * Holds the text of the guide's sections, except the one on card design. Overview is the only one
 * that acts: its tiles report which section to open, and GiftVouchersGuideModal then shows that
 * section instead. The others are static, either a list handed to Points or, for the lifecycle,
 * boxes drawn by hand. The rules told here are only text, so they have to be kept in step with the
 * screens they describe.
 */
import { Icon } from '../../../ui/controls/Icon'
import * as icons from '../../../ui/controls/icons'
import { State } from '../../../ui/controls/State'
import { type Point, Points, PointText, TILE } from './Points'

/**
 * The modal's list of sections and its content branches use these same values. A new one needs an
 * entry and a branch there, or it cannot be reached or stays blank.
 */
export type Section = 'overview' | 'lifecycle' | 'design' | 'batches' | 'security'

/**
 * The steps are drawn in this order, and their titles carry their own numbers, so moving one means
 * renumbering the titles. Two steps lead to 'lifecycle', which is why the link text and not the
 * section is the key in Overview: it has to be unique.
 */
const STEPS: [point: Point, leadsTo: Section, link: string][] = [
  [
    [
      icons.gift,
      '1. Generate (Unsold)',
      'Make one voucher or a whole batch. Each gets a code of its own and is worth nothing until it is sold.',
    ],
    'lifecycle',
    'Why a stolen card is worthless',
  ],
  [
    [
      icons.print,
      '2. Print Cards & Envelopes',
      'Print the cards in your own design, six to a sheet. An envelope makes a present of one.',
    ],
    'design',
    'See the card',
  ],
  [
    [
      icons.scan,
      '3. Sell at POS Counter',
      'Scan the card and choose how long it is valid. Once the bill is paid, it holds its full value.',
    ],
    'lifecycle',
    'From sale to spending',
  ],
  [
    [
      icons.wallet,
      '4. Redeem as Tender',
      'Scan the goods, then the card: it pays the bill. What is left stays on it for the next visit.',
    ],
    'security',
    'How balances are kept',
  ],
]

/**
 * In the guide, onOpen is the modal's setSection, so a click replaces this overview with the
 * chosen section, and the footer and chips move along with it.
 */
export function Overview({ onOpen }: { onOpen: (section: Section) => void }) {
  // The whole tile is the button, so its link text is a span: a real link or a second button may
  // not be nested inside a button.
  return (
    <>
      <div className="grid justify-items-start gap-1">
        <State tone="info">Four steps</State>
        <h3 className="text-md font-semibold">One scan sells a voucher, the next one pays with it</h3>
        <p className="text-sm text-muted">
          Generate vouchers, give them your brand and print them. They are sold at the till and taken there as
          payment, with their discount off the bill by itself.
        </p>
      </div>
      <div className="grid gap-3 sm:grid-cols-2">
        {STEPS.map(([point, section, link]) => (
          <button
            key={link}
            type="button"
            className={`${TILE} hover:border-accent`}
            onClick={() => onOpen(section)}
          >
            <PointText point={point} />
            <span className="font-semibold text-accent-ink">{link} ›</span>
          </button>
        ))}
      </div>
    </>
  )
}

/**
 * Stands between two stages of the lifecycle: first what makes the voucher move on, then, in a
 * muted tone, where that is done.
 */
function Arrow({ why, how }: { why: string; how: string }) {
  return (
    <p className="flex items-center gap-2 px-3.5 text-sm">
      <Icon of={icons.down} className="text-accent-ink" />
      <span>
        {why} · <span className="text-muted">{how}</span>
      </span>
    </p>
  )
}

/**
 * Tells one example from shelf to spending. The figures are typed in and not calculated: 6,500
 * less the voucher's 5,000 leaves 1,500 to pay. Change one and the others must follow, and the
 * sample card in CardDesign shows the same 5,000.
 */
export function Lifecycle() {
  // The boxes use TILE and PointText directly instead of Points, because the first and the last
  // carry more content below their text and arrows stand between them.
  return (
    <>
      <h3 className="text-md font-semibold">The 2-Stage Anti-Theft Voucher Lifecycle</h3>
      <div className={TILE}>
        <PointText
          point={[icons.lock, 'STAGE 1: GENERATED', 'A printed card cannot be spent: it is safe on a shelf.']}
        />
        <span className="flex flex-wrap items-center gap-2">
          <State tone="info">Not sold</State>
          <code>GV-7K9A-2M8X-4P9Q</code>
        </span>
      </div>
      <Arrow why="Customer buys voucher at POS" how="Cashier scans barcode at till" />
      <div className={TILE}>
        <PointText
          point={[
            icons.done,
            'STAGE 2: ACTIVATED',
            'Once the bill that scanned it is paid, the voucher is sold and holds its full balance.',
          ]}
        />
      </div>
      <Arrow why="Recipient visits store to shop" how="Scanned in POS Payment window" />
      <div className={`${TILE} tabular-nums`}>
        <PointText
          point={[
            icons.receipt,
            'STAGE 3: REDEMPTION',
            'A balance left on the voucher stays for the next purchase.',
          ]}
        />
        <span>Total Bill: Rs. 6,500</span>
        <span className="text-good">Voucher Applied: -Rs. 5,000</span>
        <strong className="font-semibold">Remaining Customer Due: Rs. 1,500</strong>
      </div>
    </>
  )
}

/**
 * The limit of 5000 is also written in the label of the quantity field in GenerateTab, and "CSV"
 * is the label of a button in BatchesTab. A change to either has to be made here too.
 */
const BATCHES: Point[] = [
  [
    icons.grid,
    'Bulk Quantity Generation',
    'Make up to 5000 vouchers at once. Name the batch, such as "New Year promo", to find and print it later.',
  ],
  [
    icons.percent,
    'Automatic Bill Discount %',
    'A voucher can take a percentage off the whole bill that it pays. The cashier only scans it.',
  ],
  [
    icons.calendar,
    'Custom Expiry Enforcement',
    'Give a last day, or choose weeks or months when the voucher is sold. After that day the till refuses it.',
  ],
  [
    icons.download,
    'CSV Export for Plastic Cards',
    '"CSV" on the Batches tab saves the codes of a batch for your card printer.',
  ],
]

export const Batches = () => (
  <Points title="Bulk Batches, Festive Campaigns & Discount Incentives" points={BATCHES} />
)

/**
 * The first text sends readers to the Vouchers tab by its name, so it depends on the name given in
 * TABS on GiftVouchersPage.
 */
const SECURITY: Point[] = [
  [
    icons.wallet,
    'OUTSTANDING LIABILITY',
    'The outstanding balance on the Vouchers tab is what customers have paid for and not yet spent.',
  ],
  [
    icons.wifiOff,
    'COMPLETE OFFLINE OPERATION',
    'Every till keeps a copy of your vouchers. It sells and accepts them without a connection and reports afterwards.',
  ],
  [
    icons.clock,
    'COMPLETE HISTORY TRAIL',
    'The history of a voucher lists its sale, every bill that it paid and every adjustment.',
  ],
  [
    icons.lock,
    'VOID & ADJUSTMENT PERMISSIONS',
    'Only staff with the right to do so can cancel a lost voucher or change a balance.',
  ],
]

export const Security = () => <Points title="Financial Control, Audit Log & Offline POS" points={SECURITY} />
