/*
 * Queues SMS for the paired phone: a fixed test, one custom message, or a bulk campaign. All three
 * post below the device's path through a queuer and run in `act`, so a thrown refusal ends the
 * action before its notice. Bulk sending has two steps, preview and queue, and an edit in between
 * leads back to the first.
 */
import { useRef, useState } from 'react'
import {
  type GatewayDevice,
  LONGEST_MESSAGE,
  parseBulkNumbers,
  toGatewayPhone,
  WRONG_MOBILE,
  WRONG_NUMBERS,
} from '../../../../common/messages/gateway'
import { Refusal } from '../../../../common/refusal'
import { Button } from '../../../ui/controls/Button'
import { ToggleRow } from '../../../ui/controls/ToggleRow'
import { FoldedSection } from '../../../ui/form/FormSection'
import { TextArea } from '../../../ui/form/TextArea'
import { TextField } from '../../../ui/form/TextField'
import { useUnsavedWork } from '../../../ui/layers/unsavedWork'
import { SAMPLE_MOBILE } from '../billMessaging'
import { createQueuer } from '../smsGatewayService'
import { Buttons, Help, showTime } from './Section'
import type { Act } from './usePanelActions'

const TEST_MESSAGE = 'Tavro SMS gateway test. Your phone is connected.'
/**
 * Shared by the single and the bulk field, so both keep the same length limit.
 */
const MESSAGE_FIELD = { rows: 3, maxLength: LONGEST_MESSAGE, className: 'col-span-full' }

interface SendProps {
  /**
   * Undefined also while the panel has no reading yet; for sending, that counts the same as having
   * no phone.
   */
  device: GatewayDevice | null | undefined
  timezone: string
  act: Act
  isBusy: boolean
}

/**
 * The order matters: pausing is asked before the connection, so a phone that is online but paused
 * reads as paused.
 */
function queueLine(device: SendProps['device']): string {
  if (!device) return 'Pair a phone to send messages.'
  if (device.paused) return 'Sending is paused. Requests remain queued until resumed.'
  if (device.connected) return 'Requests are delivered to the connected phone.'
  return 'The phone is offline. Requests wait safely in the queue.'
}

export function SendMessages(props: SendProps) {
  const { device, act, isBusy } = props
  const [recipient, setRecipient] = useState('')
  const [message, setMessage] = useState('')
  // One queuer for each kind, made once by the lazy initialiser. Making them in the render body
  // would give new ones on every render, and a second attempt would not go through the queuer of
  // the first.
  const [queues] = useState(() => ({ test: createQueuer(), messages: createQueuer() }))
  const cannotSend = isBusy || !device
  // Announces the typed message as unsaved work; `letGo` ends that after it has been queued.
  const letGo = useUnsavedWork(message)

  // `kind` picks the queuer and is also the last part of the path: 'test' for device 7 goes to
  // `/devices/7/test`.
  const send = (kind: keyof typeof queues, message: string) =>
    act(async () => {
      // Read inside `act`, so a wrong number is shown as the section's fault and no request is
      // made.
      const phone = toGatewayPhone(recipient)
      if (!phone) throw new Refusal(WRONG_MOBILE)
      await queues[kind](`/devices/${device?.id}/${kind}`, { phone, message })
      // The test sends a fixed text, so a custom message typed meanwhile is still unsent and stays
      // guarded.
      if (kind === 'messages') letGo()
    }, 'Message queued. Its result appears in Recent messages below.')

  return (
    <>
      <TextField
        label="Recipient mobile"
        type="tel"
        autoComplete="off"
        placeholder={SAMPLE_MOBILE}
        help="Use your own number for the first test. Your SIM’s SMS charges apply."
        value={recipient}
        onChange={setRecipient}
      />
      <Buttons>
        <Button variant="quiet" disabled={cannotSend} onClick={() => send('test', TEST_MESSAGE)}>
          Send test SMS
        </Button>
      </Buttons>
      <Help>{queueLine(device)}</Help>
      <FoldedSection title="Send a custom message">
        <TextArea label="Message" {...MESSAGE_FIELD} value={message} onChange={setMessage} />
        <Buttons>
          <Button
            variant="quiet"
            disabled={cannotSend || !message.trim()}
            onClick={() => send('messages', message.trim())}
          >
            Send SMS
          </Button>
        </Buttons>
      </FoldedSection>
      <BulkSms {...props} />
    </>
  )
}

/**
 * The empty form, used at the start and again after a campaign has been queued.
 */
const NO_BULK = { numbers: '', message: '', hasConsent: false }

function BulkSms({ device, timezone, act, isBusy }: SendProps) {
  const [values, setValues] = useState(NO_BULK)
  /** The recipients, while the preview shows. */
  const [phones, setPhones] = useState<string[] | null>(null)
  // Passed uncalled, so React calls it once and keeps the one queuer for later attempts.
  const [queue] = useState(createQueuer)
  /** Of the first attempt: with another name a repeated one would be a second campaign. */
  const name = useRef('')
  // The preview shows this trimmed text and the campaign sends the same; the field keeps its
  // blanks.
  const message = values.message.trim()
  // Joined, so that text in either field counts as unsaved work. The consent tick alone does not.
  useUnsavedWork(values.numbers + values.message)

  // Clearing `phones` with each edit ties the queue button to what was previewed. If consent is
  // withdrawn after the preview, the preview button returns, and it stays disabled until consent
  // is given again.
  function edit(changes: Partial<typeof NO_BULK>) {
    setValues(before => ({ ...before, ...changes }))
    setPhones(null)
  }
  // The numbers are parsed only here. An unreadable list throws before `phones` is set, so the
  // form stays at the first step.
  function preview() {
    const read = parseBulkNumbers(values.numbers)
    if (!read) throw new Refusal(WRONG_NUMBERS)
    setPhones(read)
  }
  async function queueCampaign() {
    // `||=` names the campaign only when no name is held. A first attempt at 10:04 that fails and
    // is repeated at 10:06 still carries the time 10:04.
    name.current ||= `Bulk SMS ${showTime(new Date(), timezone)}`
    const campaign = { name: name.current, phones, message, consent_confirmed: values.hasConsent }
    await queue(`/devices/${device?.id}/campaigns`, campaign)
    // Reached only after the queuer has succeeded. The next campaign then gets a name of its own,
    // and the form and preview are emptied; a failure keeps all of it for another try.
    name.current = ''
    edit(NO_BULK)
  }

  return (
    <FoldedSection title="Bulk SMS">
      <div className="col-span-full grid grid-cols-1 gap-3.5">
        <TextArea
          label="Mobile numbers"
          placeholder="One number per line"
          rows={4}
          value={values.numbers}
          onChange={numbers => edit({ numbers })}
        />
        <TextArea
          label="Bulk message"
          {...MESSAGE_FIELD}
          value={values.message}
          onChange={message => edit({ message })}
        />
        <ToggleRow
          as="check"
          label="These recipients agreed to receive this message"
          checked={values.hasConsent}
          onChange={hasConsent => edit({ hasConsent })}
        />
        {phones && (
          <>
            <Help>
              {phones.length} unique recipients. Messages send gradually; bills have priority. Long messages
              can use multiple charged SMS parts.
            </Help>
            <p className="rounded-control border border-line p-3 whitespace-pre-wrap">{message}</p>
          </>
        )}
        <Buttons>
          {phones ? (
            <Button
              disabled={isBusy || !device}
              onClick={() => act(queueCampaign, 'Bulk SMS queued. You can pause or cancel it below.')}
            >
              Queue bulk SMS
            </Button>
          ) : (
            <Button
              variant="quiet"
              disabled={isBusy || !device || !values.hasConsent || !message}
              onClick={() => act(preview)}
            >
              Preview bulk SMS
            </Button>
          )}
        </Buttons>
      </div>
    </FoldedSection>
  )
}
