/*
 * Runs the screen of a display that has a till: the socket feeds messages into the show, and each
 * render picks from the show's store what the customer sees. A celebration goes before an open
 * cart, and an open cart before the idle words. A clip that is due lies over them and notes its
 * end in the same store, which makes the next render move on. Preferences come from displayPrefs
 * and steer the layout, the side media and how long a celebration holds.
 */
import { type CSSProperties, useEffect, useState } from 'react'
import { useStore } from 'zustand'
import type { DisplayPrefs } from '../../../common/display/prefs'
import { isCustomerDisplayMode } from '../../foundation/displayMode'
import { isLowEndDevice, prefersReducedMotion } from '../../foundation/performance'
import { CelebrationScene } from '../celebration/CelebrationScene'
import { displayPrefs, onDisplayNotice } from '../displayPrefs'
import { GreetingClipPlayer } from '../players/GreetingClipPlayer'
import { IdleMediaSlideshow } from '../players/IdleMediaSlideshow'
import { createShow, type Show, type ShowState } from '../stream/createShow'
import { connectDisplaySocket, type DisplaySocketStatus } from '../stream/displaySocket'
import { keepFullscreen } from '../window/fullscreen'
import { CartPanel } from './CartPanel'
import { DisplayHeader } from './DisplayHeader'

const HEADER_MS = 4_000

function isLiteCelebration(): boolean {
  // Only some browsers tell, and the standard types leave it out.
  const { connection } = navigator as { connection?: { saveData?: boolean } }
  // One of the three signs is enough. Where the browser has no connection object, the last test
  // compares undefined with true and counts as no.
  return isLowEndDevice() || prefersReducedMotion() || connection?.saveData === true
}

/**
 * Percentages become factors, so a fontScale of 120 gives 120 / 100 = 1.2, while the gap and the
 * padding go out in pixels.
 */
const displayLayoutVars = (prefs: DisplayPrefs) =>
  ({
    '--gap': `${prefs.gap}px`,
    '--padding': `${prefs.paddingX}px`,
    '--font-scale': prefs.fontScale / 100,
    '--cart-scale': prefs.cartScale / 100,
    '--side-scale': prefs.keypadScale / 100,
  }) as CSSProperties // whose type knows no variables

/**
 * Ties the socket, the notices and fullscreen to the life of the component and returns the last
 * status the socket reported. A new token cleans up and connects again, but the old status stands
 * until the new socket reports its own.
 */
function useStream(token: string, show: Show): DisplaySocketStatus {
  const [status, setStatus] = useState<DisplaySocketStatus>('connecting')
  useEffect(() => {
    // The first three entries are calls that start something and leave its stop function here;
    // flush and stop are only listed, to run at cleanup. The order matters then: the sources end
    // first, so nothing new arrives after the flush, and the show stops last. All are called bare,
    // so they must work without "this".
    const stops = [
      connectDisplaySocket(token, { onStatus: setStatus, onMessage: show.receive }),
      onDisplayNotice(notice => notice.type === 'celebrate_preview' && show.preview(notice.theme)),
      isCustomerDisplayMode() || window.opener ? keepFullscreen() : () => {},
      show.flush,
      show.stop,
    ]
    // React runs no cleanup when the page itself is closed, so the flush has to hang on this event
    // too.
    window.addEventListener('pagehide', show.flush)
    return () => {
      window.removeEventListener('pagehide', show.flush)
      for (const stop of stops) stop()
    }
  }, [token, show])
  return status
}

/** The header is for staff: it comes with a tap or a key, and goes by itself. */
function useRevealed(): boolean {
  const [isRevealed, setRevealed] = useState(false)
  useEffect(() => {
    let timer: ReturnType<typeof setTimeout> | undefined
    // Every click or key starts the time anew: with 4,000 ms, clicks at second 0 and second 3 keep
    // the header until second 7.
    function reveal() {
      setRevealed(true)
      clearTimeout(timer)
      timer = setTimeout(() => setRevealed(false), HEADER_MS)
    }
    // Not when the finger comes down: its click would hit the button that has just appeared under it.
    const events = ['click', 'keydown']
    for (const event of events) document.addEventListener(event, reveal)
    return () => {
      clearTimeout(timer)
      for (const event of events) document.removeEventListener(event, reveal)
    }
  }, [])
  return isRevealed
}

/** The video that is due over the whole screen, and what to note when it has ended. */
function dueClip({ media, celebration, playedCelebration, itemClipTurn }: ShowState, prefs: DisplayPrefs) {
  // The first clip with the role "sale" is the one that plays, and it goes before an item clip.
  const forSale = media.find(({ role }) => role === 'sale')
  // A celebration without a bill gets no clip. The number keeps a clip from starting again for the
  // same sale: once celebration 7 is noted as played, it takes another number to make the clip
  // due.
  if (forSale && celebration?.bill && celebration.number !== playedCelebration)
    return {
      clip: forSale,
      key: `sale-${celebration.number}`,
      done: { playedCelebration: celebration.number },
    }
  if (itemClipTurn === null || !prefs.itemAddVideo) return null
  const forItems = media.filter(({ role }) => role === 'item')
  // Turns go round the item clips in list order: with 3 clips, turn 4 gives 4 % 3 = 1, the second
  // clip. With no clips the remainder is NaN, the lookup gives undefined, and nothing is due.
  const clip = forItems[itemClipTurn % forItems.length]
  // The turn is part of the key, so a new turn mounts a new player even when it lands on the same
  // clip. Setting the turn to null marks it as done.
  return clip && { clip, key: `item-${itemClipTurn}`, done: { itemClipTurn: null } }
}

interface PairedProps {
  token: string
  onForget: () => void
  onBack: () => void
}

export function PairedDisplay({ token, onForget, onBack }: PairedProps) {
  // Judged once, at the first render. A later change of the motion or data setting counts only
  // after the component mounts again.
  const [isLight] = useState(isLiteCelebration)
  // Made by a function so that there is one show for the life of the component. A new object at
  // each render would make useStream disconnect and connect each time.
  const [show] = useState(() => createShow({ isLight }))
  const line = useStream(token, show)
  const state = useStore(show.store)
  const prefs = displayPrefs.use()
  const isRevealed = useRevealed()
  const { cart, celebration, isTillAway } = state
  // A completed or empty cart counts as no cart, so the panel falls back to the idle words unless
  // a celebration stands.
  const openCart = cart && !cart.completed && cart.items.length > 0 ? cart : null
  // At night, when there is no bill to mistake, the display just waits.
  const status = isTillAway && (openCart || celebration) ? 'offline' : line
  // A light device plays no clips over the screen, so there isCovered stays false and the
  // celebration's time starts at once.
  const due = isLight ? null : dueClip(state, prefs)

  // The time runs from the end of the video, or a long one would hide the change for good.
  const isCovered = Boolean(due)
  const { celebrateHold, celebrateSeconds } = prefs
  useEffect(() => {
    // A celebration with a bill ends by time only when the hold is "timed"; one without a bill
    // ends by time whatever the hold says. With celebrateSeconds at 8 the timer takes 8,000 ms,
    // and a change of the seconds meanwhile starts it again in full.
    if (!celebration || isCovered || (celebration.bill && celebrateHold !== 'timed')) return
    const end = celebration.bill ? show.finishSaleDisplay : show.endCelebration
    const timer = setTimeout(end, celebrateSeconds * 1000)
    return () => clearTimeout(timer)
  }, [celebration, isCovered, celebrateHold, celebrateSeconds, show])

  // "Change POS" ends here, while "Back" goes on to onBack. Both the show and the parent, which
  // hands in the token, have to be told.
  function forgetPairing() {
    show.forget()
    onForget()
  }
  function leave() {
    forgetPairing()
    onBack()
  }

  // A light device leaves out side videos and keeps the other side media. The ids joined together
  // are the slideshow's key, so a file that is added, removed or moved starts the slideshow from
  // new.
  const side = state.media.filter(
    ({ role, type }) => prefs.idleMediaEnabled && role === 'side' && !(isLight && type === 'video'),
  )
  return (
    <>
      {isRevealed && (
        <DisplayHeader status={status} code={state.code} onBack={leave} onChangeTill={forgetPairing} />
      )}
      {status === 'offline' && (
        <p role="status" className="bg-warn-soft p-2 text-center text-lg text-warn">
          Showing last saved. Will update when back online.
        </p>
      )}
      <div
        className="display-body"
        data-side={prefs.keypadSide}
        data-light={isLight}
        style={displayLayoutVars(prefs)}
      >
        <div className="display-panel">
          {celebration ? (
            <CelebrationScene
              key={celebration.number}
              celebration={celebration}
              prefs={prefs}
              isCalm={isLight || isCovered || side.some(({ type }) => type === 'video')}
            />
          ) : openCart ? (
            <CartPanel {...state} cart={openCart} isLight={isLight} />
          ) : (
            <p className="display-idle">
              {line === 'error'
                ? 'Not connected to a POS. Tap the screen, then "Change POS".'
                : 'Waiting for items…'}
            </p>
          )}
        </div>
        {side.length > 0 && (
          <IdleMediaSlideshow
            key={side.map(({ id }) => id).join('|')}
            items={side}
            seconds={prefs.slideshowSeconds}
            mute={prefs.muteVideo}
            paused={isCovered}
          />
        )}
      </div>
      {due && (
        <GreetingClipPlayer
          key={due.key}
          clip={due.clip}
          mute={prefs.muteVideo}
          onDone={() => show.store.setState(due.done)}
        />
      )}
    </>
  )
}
