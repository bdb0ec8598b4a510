import { lsColon } from '../../../../foundation/slot'

// A count that somebody sets by hand is about to be printed by hand. Every window of the device watches for rises, so
// every window must hear of it.

type TypedCount = [key: string, count: number]

const openChannel = () => new BroadcastChannel(lsColon('typed-sticker-counts'))
let telling: BroadcastChannel | undefined

/** Keeps automatic printing from taking a rise up to this count for new stickers. */
export function skipNextAutoPrintForProduct(key: string, count: number): void {
  telling ??= openChannel()
  telling.postMessage([key, count] satisfies TypedCount)
}

export function onTypedCount(listener: (...typed: TypedCount) => void): () => void {
  const channel = openChannel()
  channel.onmessage = ({ data }: MessageEvent<TypedCount>) => listener(...data)
  return () => channel.close()
}
