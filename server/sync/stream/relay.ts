import { KINDS, type Kind, kindNamed } from '../../../common/records/kinds'
import type { Message } from '../../accounts/deviceSockets'
import { requireMember } from '../../accounts/rights'
import type { Database } from '../../database/database'
import { Refusal } from '../../http/refusal'
import { requireWriter } from '../push/work'
import type { StreamDevice } from './device'

const CHANNEL = 'relays'
const CLEAN_EVERY_MS = 60_000

/** Peers store what they hear unseen: a forged message must not raise anybody's rights there. */
const NEVER_RELAYED: Kind[] = ['users', 'business_users', 'user_permissions']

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
  ) {}

  async open(): Promise<void> {
    let last = Promise.resolve()
    await this.database.listen(CHANNEL, id => {
      // One after another: the newer of two changes must not arrive first.
      last = last.then(() => this.deliver(Number(id))).catch(error => console.error('Relay', error))
    })
  }

  close(): void {
    clearInterval(this.clock)
  }

  /** What a device may not send is dropped without a word; its push gets the answer. */
  async send(device: StreamDevice, message: Message): Promise<void> {
    const relay =
      message.entity === 'print_command' ? printRelay(device, message) : await changeRelay(device, message)
    if (!relay) return
    // Too long for a notice, and perhaps for another process.
    await this.database.query(
      `with new as (insert into relays (relay) values ($1) returning id)
       select pg_notify($2, id::text) from new`,
      [JSON.stringify(relay), CHANNEL],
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
  const kind = kindNamed(String(message.entity))
  const { password, pos_cashier_pin, ...data } = dataOf(message)
  const businessId = Number(data.business_id ?? place.businessId)
  if (!kind || NEVER_RELAYED.includes(kind) || businessId !== place.businessId) return null

  const branchId = KINDS[kind].everyBranch ? null : Number(data.branch_id ?? place.branchId) || null
  try {
    const member = await requireMember(database, socket.session, businessId, branchId)
    requireWriter({ member }, kind, message.action === 'create' ? 'add' : 'edit')
  } catch (error) {
    if (error instanceof Refusal) return null
    throw error
  }
  return { businessId, branchId, from: id, message: { ...message, data } }
}

function dataOf({ data }: Message): Record<string, unknown> {
  return typeof data === 'object' && data !== null ? { ...data } : {}
}
