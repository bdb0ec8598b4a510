import { isServerId } from '../../../common/records/ids'
import { isToldByServer, KINDS } from '../../../common/records/kinds'
import { soundWhole, withFewNames } from '../../../common/records/soundRecord'
import { mayWrite } from '../../../common/staff/rights'
import type { Message } from '../../accounts/deviceSockets'
import { type Member, requireMember } from '../../accounts/rights'
import type { Database } from '../../database/database'
import { limitOpenOfEach } from '../../http/addressLimit'
import { Refusal } from '../../http/refusal'
import { fairTurns } from '../../http/turns'
import { findByLocalIds } from '../../records/localIds'
import { findRecords } from '../../records/read'
import { type Change, readChange } from '../push/changes'
import { mayReach } from '../push/work'
import type { StreamDevice } from './device'

const CHANNEL = 'relays'
const CLEAN_EVERY_MS = 60_000
/** Of one business. The changes themselves come anyway. */
const MOST_WAITING = 1000

/** A message from one device straight to others of its business, ahead of the change itself. */
interface Relay {
  businessId: number
  /** Null: every branch. */
  branchId: number | null
  /** For one person's devices only, or for one of them. */
  personId?: number
  deviceId?: string
  /** The device that sent it, by the id of its socket. */
  from: string
  message: Message
}

export class Relays {
  private readonly clock = setInterval(() => this.clean(), CLEAN_EVERY_MS)

  constructor(
    private readonly database: Database,
    private readonly devices: ReadonlySet<StreamDevice>,
    /** Whether somebody may send so many more letters to be printed. */
    private readonly mayPrint: (who: string, letters: number) => boolean,
  ) {}

  async open(): Promise<void> {
    // One after another: the newer of two changes must not arrive first. Other businesses do not wait for them.
    const takeTurn = fairTurns(8)
    const takePlace = limitOpenOfEach(MOST_WAITING)
    await this.database.listen(CHANNEL, notice => {
      const [businessId = '', id] = notice.split(':')
      const leave = takePlace(businessId)
      if (!leave) return
      takeTurn(businessId, () => this.deliver(Number(id)))
        .catch(error => console.error('Relay', error))
        .finally(leave)
    })
  }

  close(): void {
    clearInterval(this.clock)
  }

  /** What a device may not send is dropped without a word; its push gets the answer. */
  async send(device: StreamDevice, sent: Message): Promise<void> {
    const message: Message = { ...withFewNames(sent), type: sent.type }
    const relay =
      message.entity === 'print_command' ? printRelay(device, message) : await changeRelay(device, message)
    if (!relay) return
    const text = JSON.stringify(relay)
    const sender = String(device.socket.session.person.id)
    if (message.entity === 'print_command' && !this.mayPrint(sender, text.length)) return
    // Too long for a notice, and perhaps for another process.
    await this.database.query(
      `with new as (insert into relays (relay) values ($1) returning id)
       select pg_notify($2, $3 || ':' || id) from new`,
      [text, CHANNEL, String(relay.businessId)],
    )
  }

  private async deliver(id: number): Promise<void> {
    if (this.devices.size === 0) return
    const [row] = await this.database.query<{ relay: string }>('select relay from relays where id = $1', [id])
    if (!row) return
    const relay: Relay = JSON.parse(row.relay)
    const text = Buffer.from(JSON.stringify(relay.message))
    for (const device of this.devices)
      if (isMeant(device, relay) && !device.socket.isClogged) device.socket.sendText(text)
  }

  private async clean(): Promise<void> {
    await this.database
      .query(`delete from relays where made_at < now() - interval '1 minute'`)
      .catch(() => {})
  }
}

function isMeant({ id, place, socket }: StreamDevice, relay: Relay): boolean {
  return (
    id !== relay.from &&
    place.businessId === relay.businessId &&
    (relay.branchId === null || place.branchId === null || place.branchId === relay.branchId) &&
    (relay.personId === undefined || socket.session.person.id === relay.personId) &&
    (relay.deviceId === undefined || socket.deviceId === relay.deviceId)
  )
}

/** A print job for another device, or its answer. */
function printRelay({ id, place, socket }: StreamDevice, message: Message): Relay | null {
  const data = dataOf(message)
  const personId = Number(data.target_user_id)
  if (place.businessId === null || !personId) return null
  const person = socket.session.person.id
  const sender = {
    ...('sender_user_id' in data && { sender_user_id: person }),
    ...('from_user_id' in data && { from_user_id: person }),
  }
  return {
    businessId: place.businessId,
    branchId: place.branchId,
    personId,
    ...(typeof data.target_device_id === 'string' &&
      data.target_device_id && { deviceId: data.target_device_id }),
    from: id,
    message: { ...message, data: { ...data, ...sender } },
  }
}

/** A change of a record, from whoever may also push it. */
async function changeRelay(device: StreamDevice, message: Message): Promise<Relay | null> {
  const { id, database, socket, place } = device
  // Tills check PINs and ID cards against their hashes, so these come from the server alone.
  const { password, pos_cashier_pin, pos_cashier_pin_hash, ...sent } = dataOf(message)
  // Balances are the server's too.
  const { qr_code, qr_code_hash, current_balance, ...data } = sent
  const businessId = Number(data.business_id ?? place.businessId)
  if (businessId !== place.businessId) return null
  try {
    const change = readChange({ ...message, data: { ...sent, business_id: businessId } }, socket.session)
    // Whoever heard the id of a new record before it is stored could send something else under it.
    const isKnown = change.action !== 'create' && change.serverId !== null
    if (!isKnown || isToldByServer(change.kind)) return null
    const branchId = KINDS[change.kind].everyBranch ? null : Number(data.branch_id ?? place.branchId) || null
    const member = await requireMember(database, socket.session, businessId, branchId)
    if (!(await mayRelay(database, member, change, data, branchId))) return null
    // What somebody has made stays his.
    delete data.created_by
    // Devices store it before the server has seen it, which may never happen: it reaches those of its sender alone.
    const personId = socket.session.person.id
    const told = { ...message, data: soundWhole(change.kind, data) }
    return { businessId, branchId, personId, from: id, message: told }
  } catch (error) {
    if (error instanceof Refusal) return null
    throw error
  }
}

/** Peers lay it over whichever record one of its ids names. */
async function mayRelay(
  database: Database,
  member: Member,
  { kind, action, place, fields, sent }: Change,
  data: Record<string, unknown>,
  branchId: number | null,
): Promise<boolean> {
  const { created_at, created_by, ...edited } = fields
  const edit = { kind, action, fields: edited } as const
  // What all branches hear may name a record of a branch that is closed to him.
  const mayEdit = mayWrite(member, edit)
  if (mayEdit && branchId !== null) return true

  const names = [sent.entity_id, data.id, data.server_id, data.local_id].filter(Boolean).map(String)
  const named = [
    ...(await findRecords(
      database,
      kind as 'sales',
      place.business_id,
      names.filter(isServerId).map(Number),
    )),
    ...(await findByLocalIds(database, kind, place.business_id, names)).values(),
  ]
  if (named.length === 0) return mayEdit
  return named.every(stored => mayReach(member, stored, kind) && mayWrite(member, edit, stored))
}

/** Every shop would wait while hundreds of thousands of fields are copied. */
function dataOf({ data }: Message): Record<string, unknown> {
  return typeof data === 'object' && data !== null ? withFewNames(Object(data)) : {}
}
