/*
 * Connects the till to a customer display: on the second monitor of this computer, or on another
 * device by search, by announcing the till, or by a link with a token. Whether a display is
 * connected, and its codes, are read from webSocketService again at each
 * customerDisplayStatusChanged event. Opening, announcing, linking and disconnecting each run in a
 * task of their own, so a fault stands next to the button that caused it. The good news of
 * announcing, searching and disconnecting shares one line, where the latest replaces the one
 * before.
 */
import { useState, useSyncExternalStore } from 'react'
import { useAuth } from '../../auth/session'
import { getOriginForDevices } from '../../foundation/aboutServer'
import { onAppEvent } from '../../foundation/events'
import { qrSvg } from '../../printing/receipts/billQr'
import { webSocketService } from '../../sync/realtime/webSocketService'
import { Button } from '../../ui/controls/Button'
import { Icon } from '../../ui/controls/Icon'
import { close, scan, screen, search, wifi } from '../../ui/controls/icons'
import { Dot } from '../../ui/controls/State'
import { Message } from '../../ui/form/Message'
import { TextField } from '../../ui/form/TextField'
import { useTask } from '../../ui/form/useTask'
import { CustomerDisplayDiscoveryDialog } from '../pairing/CustomerDisplayDiscoveryDialog'
import {
  announcedName,
  announceTill,
  disconnectDisplays,
  fetchCustomerDisplayToken,
} from '../pairing/tillCalls'
import { closeCustomerWindow } from '../window/customerWindow'
import { openCustomerDisplayOnSecondScreen } from '../window/launcher'
import { CustomerDisplaySettingsPanel } from './CustomerDisplaySettingsPanel'

const NOT_OPENED = 'Could not open the customer display on the second monitor.'
/**
 * Keyed by the reason that comes back when the display was not opened, so each reason must have
 * its words here. The last two share the general sentence that a thrown error gets as well.
 */
const WHY_NOT_OPENED = {
  no_second_display:
    'No second display is connected. In Windows display settings, choose Extend these displays.',
  unsupported: 'This browser cannot use a second monitor.',
  permission: 'Allow this site to manage windows on all your displays, then try again.',
  popup_blocked: NOT_OPENED,
  display: NOT_OPENED,
}

/**
 * Stands outside the component so that it is the same function at every render. With a new one
 * each time, useSyncExternalStore would unsubscribe and subscribe again. It passes on what
 * onAppEvent returns, which has to be the function that ends the subscription.
 */
const followConnection = (changed: () => void) => onAppEvent('customerDisplayStatusChanged', changed)

/** Connects this till to its display. */
export function CustomerDisplayTabPanel() {
  const { user } = useAuth()
  // Both getters are passed bare, so they must work without "this". They also have to give the
  // same value as long as nothing has changed: a new object or array at each call would make React
  // render without end.
  const isConnected = useSyncExternalStore(followConnection, webSocketService.getCustomerDisplayConnected)
  const codes = useSyncExternalStore(followConnection, webSocketService.getCustomerDisplayCodes)
  // Four tasks and not one, so that a slow action blocks its own button and leaves the others
  // free.
  const [opening, announcing, linking, parting] = [useTask(), useTask(), useTask(), useTask()]
  const [isSearching, setSearching] = useState(false)
  const [news, setNews] = useState('')
  // Empty means that neither the QR code nor the link field is drawn.
  const [link, setLink] = useState('')

  // Failure comes in two ways: the call throws, which is logged and gets the general sentence, or
  // it returns a result that is not ok, whose reason picks the sentence.
  async function openOnSecondDisplay() {
    const opened = await openCustomerDisplayOnSecondScreen().catch(error => {
      console.error('Open second display error:', error)
      opening.setFault(NOT_OPENED)
    })
    // After a throw the catch above has returned nothing, so opened is undefined here and the
    // fault already set is not replaced.
    if (opened && !opened.ok) opening.setFault(WHY_NOT_OPENED[opened.reason])
  }

  // Clears the old news first, or a failure now would stand beside an earlier success. The name in
  // the message comes from the same user that is announced, so staff can look for it on the
  // display device.
  async function makeDiscoverable() {
    setNews('')
    if (!user) return announcing.setFault('Please log in first.')
    const { ok } = await announceTill(user)
    if (!ok) return announcing.setFault('Could not make Tavro discoverable. Check your connection.')
    setNews(
      `Tavro is now discoverable as "${announcedName(user)}" for 2 minutes. On the display device, tap "Find Tavro to connect" to find and connect.`,
    )
  }

  async function showLink() {
    // The old QR code goes before the new token is asked for, so it is not there to scan while
    // loading, nor after a failure.
    setLink('')
    if (!user) return linking.setFault('Please log in to generate a customer display link.')
    // Without an address that other devices can open, a link would be useless, so this stops
    // before a token is fetched and tells staff how to open the page instead.
    const origin = getOriginForDevices()
    if (!origin)
      return linking.setFault(
        `Another device cannot open ${location.host}. Open Tavro here at the server's address in your network, then show the link again.`,
      )
    try {
      // The base path keeps the link inside the app: a base of "/shop/" and a token "T" end in
      // "/shop/?token=T". Each press fetches the token anew.
      setLink(`${origin}${import.meta.env.BASE_URL}?token=${await fetchCustomerDisplayToken()}`)
    } catch (error) {
      console.error('Customer display token error:', error)
      linking.setFault(
        'Could not load display link. Make sure you are logged in and the server is reachable.',
      )
    }
  }

  // For a search that ended in a connection. Closing the dialog without one just hides it and
  // leaves the news alone.
  function endSearch() {
    setSearching(false)
    setNews('Display connected successfully!')
  }

  // The order matters: the window closes and the news appears only when the call reports ok. After
  // a failure the customer window stays open and the fault shows under the button.
  async function disconnectAll() {
    setNews('')
    const { ok } = await disconnectDisplays()
    if (!ok) return parting.setFault('Could not disconnect the displays. Check your connection.')
    // It would stay without a till.
    closeCustomerWindow()
    setNews('All displays of this till are disconnected. Connect yours again.')
  }

  // The common look of the buttons, whose long labels may wrap. It is spread first, so the variant
  // that the open button sets after it wins.
  const way = {
    variant: 'quiet',
    size: 'lg',
    block: true,
    className: 'h-auto min-h-11 whitespace-normal',
  } as const
  // The QR image is an SVG inside a data URL and has to be encoded, since a bare "#" in it would
  // cut the URL off there. It scrolls into view once it has loaded, as it appears below the button
  // that was pressed. The link field takes no typing, and a click selects the whole text for
  // copying.
  return (
    <div className="grid grid-cols-1 gap-3">
      <h3 className="font-semibold text-md">Customer Display (same WiFi)</h3>
      <div role="status" className="flex items-center gap-3 rounded-card bg-raised p-3">
        <Dot tone={isConnected ? 'good' : undefined} />
        <div>
          <p className="font-semibold">Customer display: {isConnected ? 'Connected' : 'Not connected'}</p>
          <p className="text-muted text-sm">
            {isConnected
              ? 'A display is showing the cart.'
              : 'Open it on this PC’s second monitor, or on a phone on the same WiFi.'}
          </p>
          {codes && (
            <p className="text-muted text-sm">
              Code <b className="text-ink tabular-nums">{codes}</b>. Tap your display to see its own code. If
              another one stands here, disconnect all displays.
            </p>
          )}
        </div>
      </div>
      <Button
        {...way}
        variant="primary"
        disabled={opening.isBusy}
        onClick={() => opening.run(openOnSecondDisplay)}
      >
        <Icon of={screen} />
        {opening.isBusy ? 'Opening…' : 'Open on second display (this PC)'}
      </Button>
      <Message isFault>{opening.fault}</Message>
      <p className="text-muted text-sm">
        On Windows, if a second monitor is connected, the customer cart opens fullscreen on that monitor when
        Tavro starts. The cashier screen stays on this monitor. Close the customer window with Esc, then the
        window X, if you need to dismiss it.
      </p>
      <Button {...way} onClick={() => setSearching(true)}>
        <Icon of={search} />
        Find display on same WiFi
      </Button>
      <Button {...way} disabled={announcing.isBusy} onClick={() => announcing.run(makeDiscoverable)}>
        <Icon of={wifi} />
        {announcing.isBusy ? 'Registering...' : 'Make discoverable (display can find this POS)'}
      </Button>
      <Message isFault>{announcing.fault}</Message>
      <Message>{news}</Message>
      <Button {...way} disabled={linking.isBusy} onClick={() => linking.run(showLink)}>
        <Icon of={scan} />
        {linking.isBusy ? 'Loading...' : 'Show QR code / link (fallback)'}
      </Button>
      <Message isFault>{linking.fault}</Message>
      {link && (
        <>
          <img
            alt="Display QR"
            className="mx-auto size-55"
            onLoad={event => event.currentTarget.scrollIntoView({ block: 'center' })}
            src={`data:image/svg+xml,${encodeURIComponent(qrSvg(link, '220px', 1))}`}
          />
          <TextField
            label="Scan with your Android or open the link below:"
            readOnly
            value={link}
            onChange={() => {}}
            onClick={event => event.currentTarget.select()}
          />
          <p className="text-muted text-sm">It connects one display, within ten minutes.</p>
        </>
      )}
      <Button {...way} disabled={parting.isBusy} onClick={() => parting.run(disconnectAll)}>
        <Icon of={close} />
        Disconnect all displays
      </Button>
      <Message isFault>{parting.fault}</Message>
      <p className="text-muted text-sm">
        <b className="text-ink">How it works:</b> Connect your Android to the same WiFi as this POS. Tap "Show
        QR code / link", then open that link on the Android (or scan the QR). The display will show
        "Connected" here and will show cart items and total as you add them.
      </p>
      <CustomerDisplaySettingsPanel />
      {isSearching && (
        <CustomerDisplayDiscoveryDialog
          mode="find_display"
          onConnect={endSearch}
          onClose={() => setSearching(false)}
        />
      )}
    </div>
  )
}
