/*
 * Shows the paired display while there is a token and the pairing screen while it is empty.
 * Pairing and forgetting both go through one function, which stores the token and updates the
 * state together; the token is also the `key`, so another one mounts the display anew.
 */
import './screen/display.css'
import { useEffect, useState } from 'react'
import { isCustomerDisplayMode } from '../foundation/displayMode'
import { PairingScreen, type PairingWays } from './pairing/PairingScreen'
import { readDisplayToken, storeDisplayToken } from './pairing/token'
import { DisplayHeader } from './screen/DisplayHeader'
import { PairedDisplay } from './screen/PairedDisplay'
import { watchOwner } from './window/owner'

/** The screen that faces the customer; until it has a till, the ways to find one. */
export function CustomerDisplayPage({ onBack, ...ways }: PairingWays & { onBack: () => void }) {
  const [token, setToken] = useState(readDisplayToken)
  // Never goes back to false while the page is mounted: once a till is forgotten, the pairing
  // screen opens without searching by itself.
  const [hasBeenPaired, setPaired] = useState(token !== '')
  useEffect(() => (isCustomerDisplayMode() ? watchOwner(() => window.top?.close()) : undefined), [])

  function acceptDisplayToken(next: string) {
    storeDisplayToken(next)
    setToken(next)
    setPaired(true)
  }

  return (
    <div className="display" data-theme="dark">
      {token ? (
        <PairedDisplay key={token} token={token} onForget={() => acceptDisplayToken('')} onBack={onBack} />
      ) : (
        <>
          <DisplayHeader onBack={onBack} />
          <PairingScreen
            {...ways}
            startsSearching={ways.startsSearching && !hasBeenPaired}
            onToken={acceptDisplayToken}
          />
        </>
      )}
    </div>
  )
}
