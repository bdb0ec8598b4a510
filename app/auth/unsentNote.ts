import { getOutboxCounts } from '../storage/outbox/outbox'

/** For whoever signs out: the shop's data stay on the device, so that unsent work is only late and never lost. */
export async function unsentNote(): Promise<string | undefined> {
  const { pending, error } = await getOutboxCounts()
  if (pending + error === 0) return undefined
  return 'Some sales or changes have not reached the server yet. They stay on this device and are sent after the next sign-in to this shop.'
}
