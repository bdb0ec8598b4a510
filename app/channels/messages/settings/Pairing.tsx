/*
 * Asks the server for a pairing code and shows it until it is cancelled or replaced. The code
 * lives only in this component's state, so it is gone once the component unmounts, as happens when
 * a reading reports a paired phone. Both requests run through `act`, which shows their failures in
 * the section.
 */
import { useState } from 'react'
import type { GatewayContext, GatewayPairing } from '../../../../common/messages/gateway'
import { Button } from '../../../ui/controls/Button'
import { TextField } from '../../../ui/form/TextField'
import { smsGatewayRequest } from '../smsGatewayService'
import { Buttons, Help, showTime } from './Section'
import type { Act } from './usePanelActions'

interface PairingProps {
  context: GatewayContext
  /**
   * Kept by the parent, so the name outlives this component.
   */
  phoneName: { value: string; onChange: (name: string) => void }
  act: Act
  isBusy: boolean
}

export function Pairing({ context, phoneName, act, isBusy }: PairingProps) {
  const { business_id, branch_id, timezone } = context
  const [pairing, setPairing] = useState<GatewayPairing | null>(null)
  // The field keeps the text as typed; the request and the button use the trimmed name, so blanks
  // alone cannot create a code.
  const name = phoneName.value.trim()
  // The old code is replaced only after the server has answered, so a failed request leaves it on
  // show.
  const create = async () =>
    setPairing(await smsGatewayRequest<GatewayPairing>('POST', '/pairings', { business_id, branch_id, name }))
  // The code is cleared after the answer, not before: if cancelling fails, it stays visible
  // together with its button. That button exists only while `pairing` is set.
  async function cancel() {
    await smsGatewayRequest('POST', `/pairings/${pairing?.id}/cancel`)
    setPairing(null)
  }
  // Expiry is judged against the clock at each render, with no timer of its own. The code is split
  // after four characters for reading, '12345678' as '1234 5678'.
  return (
    <>
      <TextField label="Phone name" maxLength={100} {...phoneName} />
      {pairing && (
        <div className="grid gap-1 rounded-control border border-line p-3 text-center">
          <p>Enter this code in the Android gateway app:</p>
          <output className="text-2xl font-semibold tracking-widest">
            {pairing.code.slice(0, 4)} {pairing.code.slice(4)}
          </output>
          <Help>
            {Date.parse(pairing.expires_at) > Date.now()
              ? `Expires ${showTime(pairing.expires_at, timezone)}`
              : 'Code expired. Create a new code.'}
          </Help>
        </div>
      )}
      <Buttons>
        <Button
          variant={pairing ? 'quiet' : 'primary'}
          disabled={isBusy || !name}
          onClick={() => act(create)}
        >
          {pairing ? 'Create a new code' : 'Create pairing code'}
        </Button>
        {pairing && (
          <Button variant="ghost" disabled={isBusy} onClick={() => act(cancel)}>
            Cancel code
          </Button>
        )}
      </Buttons>
      <Help>On the phone: enter the code, allow permissions, select the SIM and turn on Enable gateway.</Help>
    </>
  )
}
