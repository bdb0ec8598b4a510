/*
 * Holds the contents of the guide's sections other than the layouts, together with the small parts
 * they share. Nearly all of it is fixed sample content that reads and saves nothing. The
 * exceptions are the quick-start cards, which report the section to open through onOpen, and the
 * colour section, which shows the sender and phone it is given. The dialog owns the chosen section
 * and renders one of these at a time.
 */
import type { ReactNode } from 'react'
import { classes } from '../../../ui/classes'
import { Icon } from '../../../ui/controls/Icon'
import { box, check, grid, plus, print, users } from '../../../ui/controls/icons'
import { State } from '../../../ui/controls/State'

/**
 * The dialog's tabs, its footer buttons and the quick-start cards all speak in these ids, so a new
 * one has to be added to the dialog's list and body as well.
 */
export type Section = 'overview' | 'layouts' | 'contacts' | 'boxes' | 'colors'

/**
 * Worn by plain blocks and by the quick-start buttons alike. The left alignment is there for the
 * latter, as a browser centres the text of a button by default.
 */
const PANEL =
  'grid content-start justify-items-start gap-2 rounded-card border border-line p-3 text-left text-sm'
/**
 * SVG path data for Icon, passed in the same way as the imported icons.
 */
const GLASS = 'M7 3h10v5a5 5 0 0 1-10 0zM12 13v8M8 21h8'
const DROP = 'M12 3c4 5 6 8 6 11a6 6 0 0 1-12 0c0-3 2-6 6-11z'

/**
 * The children land inside a paragraph, so they must be text or inline elements; a block such as a
 * div would be invalid HTML there.
 */
function Head({ title, children }: { title: string; children: ReactNode }) {
  return (
    <div>
      <h3 className="text-md font-semibold">{title}</h3>
      <p className="text-sm text-muted">{children}</p>
    </div>
  )
}

/** A badge, a small likeness of what is meant, and a sentence. */
function Example({ badge, text, children }: { badge: string; text: string; children: ReactNode }) {
  // The likeness has a minimum height, so that short ones in a row of examples still line up and
  // their sentences begin at the same level.
  return (
    <div className={PANEL}>
      <State>{badge}</State>
      <div className="grid min-h-28 w-full content-center justify-items-start gap-1 rounded-control bg-raised p-3 text-xs">
        {children}
      </div>
      <p className="text-muted">{text}</p>
    </div>
  )
}

/**
 * The "as const" keeps each "opens" a literal such as 'layouts'. Without it the type would widen
 * to string and onOpen, which takes a Section, would not accept it. The cards are numbered by
 * their place here, from 1 to 4.
 */
const STEPS = [
  {
    opens: 'layouts',
    icon: grid,
    title: 'Select A4 Layout',
    text: '2, 4 or 8 labels to a page, for anything from an envelope to a large carton.',
    link: 'Learn about layouts →',
  },
  {
    opens: 'contacts',
    icon: users,
    title: 'Pick or Add Addresses',
    text: 'Customers and suppliers are there already, those with an address first. Complete the others with one click.',
    link: 'See address sync →',
  },
  {
    opens: 'boxes',
    icon: box,
    title: 'Set Box Quantities',
    text: 'One copy for each box. A further dispatch goes on counting where the last one stopped.',
    link: 'Box numbering guide →',
  },
  {
    opens: 'colors',
    icon: print,
    title: 'Ink Saving & Red Fragile',
    text: 'The fragile sticker in red, the address in black and white, or a mode that spares the black cartridge.',
    link: 'Ink saver details →',
  },
] as const

/**
 * The dialog passes its own section setter as onOpen, so a click replaces this page with the
 * section named in "opens", and tabs and footer move along with it. The whole card is one button,
 * which is why it holds only inline elements and no second control.
 */
export function QuickStart({ onOpen }: { onOpen: (section: Section) => void }) {
  return (
    <>
      <p>
        <State>COMPLETE PARCEL PRINTING SOLUTION</State>
      </p>
      <Head title="Print Professional Delivery Labels on Standard A4 Paper">
        Plain A4 paper is divided into parcel labels, with the recipient filled in and the boxes numbered in
        sequence, laid out as couriers want them and sparing with ink.
      </Head>
      <div className="grid gap-3 sm:grid-cols-2">
        {STEPS.map(({ opens, icon, title, text, link }, place) => (
          <button
            key={opens}
            type="button"
            className={classes(PANEL, 'cursor-pointer hover:bg-raised')}
            onClick={() => onOpen(opens)}
          >
            <b className="flex items-center gap-2 text-base">
              {place + 1} <Icon of={icon} /> {title}
            </b>
            <span className="text-muted">{text}</span>
            <span className="text-accent-ink">{link}</span>
          </button>
        ))}
      </div>
    </>
  )
}

/**
 * A picture story in three steps: a contact lacks an address, gets one, and is then ready and
 * ticked. The "buttons" in it are bold text and badges, so clicking them does nothing. Its labels
 * repeat wording of the real screen by hand and have to be changed along with it.
 */
export function ContactSection() {
  return (
    <>
      <Head title="Automatic Database Sync for Customers & Suppliers">
        No address needs to be typed again, or fetched from the customer and supplier screens.
      </Head>
      <div className="grid gap-3 sm:grid-cols-3">
        <Example
          badge="STEP 1"
          text='Contacts without an address are listed below the ready ones, with a "+ Add Address" button.'
        >
          <b className="flex gap-1">
            <Icon of={plus} size={16} /> Sunrise Stores
          </b>
          <State tone="warn">No Address</State>
          Click to enter address & save to database →<b>+ Add Address</b>
        </Example>
        <Example
          badge="STEP 2"
          text="The click asks for street and city, and saves them into the customer or supplier record."
        >
          <b>Edit Shipping Address</b>
          <span>Street: 12 TEMPLE ROAD</span>
          <span>City: KANDY</span>
          <State tone="info">Save to Database</State>
        </Example>
        <Example
          badge="STEP 3"
          text='The record moves up to "Ready with Address" and is ticked for printing.'
        >
          <b className="flex gap-1">
            <Icon of={check} size={16} /> Sunrise Stores
          </b>
          <State>Customer</State>
          12 TEMPLE ROAD, KANDY
          <State tone="good">Auto-Selected!</State>
        </Example>
      </div>
    </>
  )
}

/**
 * The box number is the React key, so a number may appear just once in a list.
 */
const Boxes = ({ numbers }: { numbers: number[] }) => (
  <p className="flex flex-wrap gap-2">
    {numbers.map(number => (
      <span key={number} className="ui-chip">
        <Icon of={box} size={14} /> Box {number}
      </span>
    ))}
  </p>
)

/**
 * Tells one worked case: boxes 1 to 4 went out yesterday and 2 more are ordered, so counting
 * resumes at 4 + 1 = 5 and ends at 4 + 2 = 6. These numbers are written out separately in the
 * chips, the prompt, the badge and the driver's note, so a change to one of them means changing
 * them all.
 */
export function BoxSection() {
  return (
    <>
      <Head title="Resuming Sequential Box Numbers for Ongoing Deliveries">
        Couriers reject or lose a second Box 1, so the numbers stay in sequence from day to day.
      </Head>
      <div className={PANEL}>
        <p>
          <State>YESTERDAY'S DISPATCH</State> 4 March
        </p>
        <Boxes numbers={[1, 2, 3, 4]} />
        <p className="text-muted">4 boxes delivered successfully</p>
      </div>
      <p className="text-center text-sm">
        Customer orders 2 more boxes today
        <b className="block text-accent-ink motion-safe:animate-pulse">Click "Continue from Box 5"</b>
      </p>
      <div className={PANEL}>
        <p>
          <State tone="good">TODAY'S NEW DISPATCH</State> Boxes 5 & 6
        </p>
        <Boxes numbers={[5, 6]} />
        <p className="rounded-control bg-raised p-3 text-xs">
          <b className="block">DELIVERY ORDER NOTE (DRIVER & OFFICE COPY)</b>
          NEW SHIPMENT: 2 BOXES (BOX 5–6) • Previous 4 boxes already delivered.
        </p>
      </div>
    </>
  )
}

/**
 * Without props it is the plain fragile sticker; isRed adds the colour class and alters nothing
 * else. The prop types are inferred from the defaults, so a prop added without a default would
 * have no type.
 */
function Sticker({ icon = GLASS, title = 'FRAGILE', line = 'HANDLE WITH CARE', isRed = false }) {
  return (
    <span
      className={classes(
        'grid w-full justify-items-center rounded-small border-2 p-2 text-center',
        isRed && 'text-bad',
      )}
    >
      <Icon of={icon} size={28} />
      <b>{title}</b>
      {line}
    </span>
  )
}

/**
 * Expects a sender and a phone that are already settled, as the dialog fills in its fallbacks
 * before passing them. The sender line may break at any character, so a long name without spaces
 * cannot push the panel wider than the dialog.
 */
export function ColorSection({ sender, phone }: { sender: string; phone: string }) {
  return (
    <>
      <Head title="Ink Saving & Courier Visual Guidelines">
        Spare your cartridges, and keep labels easy to see in a sorting hub.
      </Head>
      <div className="grid gap-3 sm:grid-cols-3">
        <Example
          badge="Red Fragile (Default)"
          text="The fragile sticker prints in red, all address text in black and white."
        >
          <Sticker isRed />
        </Example>
        <Example badge="Pure Black & White" text="No colour ink at all: for monochrome laser printers.">
          <Sticker />
        </Example>
        <Example
          badge="Save Black Cartridge"
          text="Dark text is mixed from the three colour inks while the black cartridge runs low."
        >
          <Sticker icon={DROP} title="COMPOSITE DARK INK" line="Cyan + Magenta + Yellow" />
        </Example>
      </div>
      <div className={PANEL}>
        <b className="[overflow-wrap:anywhere]">
          FROM (SENDER): {sender} • ☎ {phone} • SENDER REFERENCE
        </b>
        <p className="text-muted">
          <b>1/5th Sender Reference Strip:</b> it stands small at the foot of every label, so that couriers
          and sorters never take the sender for the destination.
        </p>
      </div>
    </>
  )
}
