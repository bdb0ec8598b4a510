/*
 * Lets one device find its partner for pairing and connect to it, from either side. `MODES` holds
 * what differs between a display looking for tills and a till looking for displays: the texts, the
 * list to ask for and the call that connects. `usePartners` asks for that list at once and then
 * every three seconds for as long as the dialog is mounted. A tap on a row sends the connecting
 * call, and its answer ends in `onConnect` or in a message below the list.
 */
import { useCallback, useEffect, useRef, useState } from 'react'
import { DISPLAY_PATH } from '../../../common/display/media'
import { callServer } from '../../foundation/api'
import { findTillKey } from '../../foundation/device'
import { Button } from '../../ui/controls/Button'
import { Icon } from '../../ui/controls/Icon'
import { device, screen } from '../../ui/controls/icons'
import { Message } from '../../ui/form/Message'
import { Dialog } from '../../ui/layers/Dialog'
import { List, ListRow } from '../../ui/lists/List'

const SEARCH_EVERY_MS = 3_000

/**
 * Both lists share this shape: a till is known by its `looking_id`, a display by its `pairing_id`.
 */
interface Partner {
  looking_id?: string
  pairing_id?: string
  user_name?: string
  device_name?: string
}

const MODES = {
  find_pos: {
    title: 'Find Tavro to connect',
    about: 'Select a Tavro register that is waiting for a display (same WiFi).',
    none: 'No Tavro found. On the register, go to Settings → Customer Display → Make discoverable.',
    icon: screen,
    list: 'looking-pos',
    // With user Nimal on device Till 2 the row reads "Nimal" and "Available · Till 2". Where both
    // names are equal, or one is missing, the note is just "Available".
    describe: ({ user_name, device_name }: Partner) => ({
      title: user_name || device_name || 'POS',
      note:
        user_name && device_name && user_name !== device_name ? `Available · ${device_name}` : 'Available',
    }),
    connect: ({ looking_id }: Partner) => ({ path: 'connect-to-pos', body: { looking_id }, token: null }),
  },
  find_display: {
    title: 'Find display to connect',
    about: 'Select a display that is waiting for connection.',
    none: 'No displays found. On the display device, open the app and tap "Wait to be found".',
    icon: device,
    list: 'waiting-displays',
    describe: ({ device_name }: Partner) => ({ title: device_name || 'Display', note: 'Waiting display' }),
    // Unlike the other mode this one sets no `token`, so the call goes out with whatever
    // `callServer` uses by default. The till key tells the server which till the display is for.
    connect: ({ pairing_id }: Partner) => ({
      path: 'connect',
      body: { pairing_id, till_key: findTillKey() },
    }),
  },
}

const idOf = (partner: Partner) => partner.looking_id ?? partner.pairing_id ?? ''

function usePartners(list: string) {
  const [found, setFound] = useState<{ partners?: Partner[]; fault?: string }>({})
  const [isSearching, setSearching] = useState(false)
  // A ref and not state, since the timer and the button share one `search` and must see the change
  // at once. A tick during a slow request is dropped: requests may take ten seconds, the timer
  // fires every three.
  const isAsking = useRef(false)
  const search = useCallback(async () => {
    if (isAsking.current) return
    isAsking.current = true
    const answer = await callServer<{ pos_list?: Partner[]; displays?: Partner[] } | null>(
      `${DISPLAY_PATH}/${list}`,
      { token: null, fallback: 'Failed to search for devices', timeoutInMs: 10_000 },
    )
    isAsking.current = false
    setSearching(false)
    // Success replaces the whole state and so clears an earlier fault. A failure keeps the
    // partners found before and adds the message, so the list does not vanish with one lost
    // request.
    if (answer.ok) setFound({ partners: answer.data?.pos_list ?? answer.data?.displays ?? [] })
    else setFound(({ partners = [] }) => ({ partners, fault: answer.message }))
  }, [list])

  useEffect(() => {
    void search()
    const timer = setInterval(search, SEARCH_EVERY_MS)
    return () => clearInterval(timer)
  }, [search])

  // Only a search that somebody waits for is shown: the dialog would flicker every three seconds.
  function refresh() {
    setSearching(true)
    void search()
  }
  // Until the first answer `partners` is undefined and counts as searching. A failed first search
  // turns it into an empty list, so the wait ends there, too.
  return { ...found, isSearching: isSearching || !found.partners, refresh }
}

interface DiscoveryProps {
  /** A display looks for tills, a signed-in till for displays. */
  mode: keyof typeof MODES
  /** A display is handed its token. */
  onConnect: (token: string) => void
  onClose: () => void
}

export function CustomerDisplayDiscoveryDialog({ mode, onConnect, onClose }: DiscoveryProps) {
  const { title, about, none, icon, list, describe, connect } = MODES[mode]
  const { partners = [], fault, isSearching, refresh } = usePartners(list)
  const [connectingId, setConnectingId] = useState('')
  const [refusal, setRefusal] = useState('')

  async function choose(partner: Partner) {
    // One connection at a time: taps on any row are ignored until the running call has answered.
    if (connectingId) return
    setRefusal('')
    setConnectingId(idOf(partner))
    // `path` goes into the address, and the rest, body and perhaps `token`, is passed on as
    // options.
    const { path, ...call } = connect(partner)
    const answer = await callServer<{ token?: string } | null>(`${DISPLAY_PATH}/${path}`, {
      ...call,
      fallback: 'Connection failed',
    })
    setConnectingId('')
    // A till needs no token, so any success counts and `onConnect` may get an empty string. A
    // display must have one.
    if (!answer.ok) setRefusal(answer.status === 401 ? 'Please login first' : answer.message)
    else if (mode === 'find_display' || answer.data?.token) onConnect(answer.data?.token ?? '')
  }

  const footer = (
    <>
      <Button variant="ghost" onClick={onClose}>
        Cancel
      </Button>
      <Button variant="quiet" disabled={isSearching} onClick={refresh}>
        {isSearching ? 'Searching…' : 'Refresh list'}
      </Button>
    </>
  )
  return (
    <Dialog title={title} onClose={onClose} footer={footer}>
      <div className="grid grid-cols-1 gap-3">
        <p className="text-muted">{about}</p>
        <List
          items={partners}
          getKey={idOf}
          empty={{ icon, title: isSearching ? 'Searching for devices…' : none }}
          renderItem={partner => (
            <ListRow
              {...describe(partner)}
              start={<Icon of={icon} size={24} />}
              end={connectingId === idOf(partner) && 'Connecting…'}
              onClick={() => choose(partner)}
            />
          )}
        />
        <Message isFault>{refusal || fault}</Message>
      </div>
    </Dialog>
  )
}
