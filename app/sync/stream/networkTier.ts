/** What the browser tells about the connection; each fact may be missing. */
export interface NetworkFacts {
  /**
   * `readNetworkInfo` puts it in lower case, which the exact comparisons in the rules rely on.
   */
  effectiveType: string | null
  /** Mbit/s */
  downlink: number | null
  /** ms */
  rtt: number | null
  saveData: boolean
}

export interface DeviceFacts {
  deviceMemoryGb: number | null
  cpuCores: number | null
}

export interface NetworkTier {
  tier: 'low' | 'mid' | 'high'
  /** How many rows the device asks for at a time. */
  batchSize: number
  /**
   * Held within 0 to 100, whatever the points add up to.
   */
  score: number
  /**
   * The rules that held, in their order in the table and joined by commas, or `defaults` when none
   * did.
   */
  reason: string
  network: NetworkFacts
  device: DeviceFacts
}

/** Not every browser has these, and no common type names them. */
type Connection = { effectiveType?: string; downlink?: number; rtt?: number; saveData?: boolean }
type InformedNavigator = { connection?: Connection; deviceMemory?: number; hardwareConcurrency?: number }

const isNumber = (value: unknown): value is number => typeof value === 'number' && Number.isFinite(value)

function readNetworkInfo(): NetworkFacts {
  // Without `connection` the empty object turns every fact into null and `saveData` into false.
  const { effectiveType, downlink, rtt, saveData } = (navigator as InformedNavigator).connection ?? {}
  return {
    effectiveType: effectiveType?.toLowerCase() || null,
    downlink: isNumber(downlink) ? downlink : null,
    rtt: isNumber(rtt) ? rtt : null,
    saveData: saveData === true,
  }
}

function readDeviceInfo(): DeviceFacts {
  const { deviceMemory, hardwareConcurrency } = navigator as InformedNavigator
  // Zero counts as unknown here, whereas a downlink or rtt of 0 stays a number and is rated.
  return { deviceMemoryGb: deviceMemory || null, cpuCores: hardwareConcurrency || null }
}

/** How much a device can take at a time, from what is known about it and its connection. */
export function rateNetworkTier(network: NetworkFacts, device: DeviceFacts): NetworkTier {
  const type = network.effectiveType ?? ''
  // A missing fact is no number, and no rule holds for it.
  const link = network.downlink ?? Number.NaN
  const rtt = network.rtt ?? Number.NaN
  const ram = device.deviceMemoryGb ?? Number.NaN
  const cpu = device.cpuCores ?? Number.NaN
  // The ranges for one fact do not overlap, so each fact scores at most once. Values in the gaps,
  // such as a downlink of 3 or an rtt of 200, change nothing.
  const rules: [holds: boolean, points: number, reason: string][] = [
    [network.saveData, -35, 'saveData'],
    [type === 'slow-2g' || type === '2g', -45, type],
    [type === '3g', -25, type],
    [type === '4g', 15, type],
    [link < 1, -30, `downlink=${link}`],
    [link >= 1 && link < 3, -10, `downlink=${link}`],
    [link >= 5 && link < 10, 10, `downlink=${link}`],
    [link >= 10, 20, `downlink=${link}`],
    [rtt > 800, -25, `rtt=${rtt}`],
    [rtt > 400 && rtt <= 800, -12, `rtt=${rtt}`],
    [rtt < 100, 10, `rtt=${rtt}`],
    [ram <= 2, -30, `ram=${ram}GB`],
    [ram > 2 && ram <= 4, -12, `ram=${ram}GB`],
    [ram >= 8, 15, `ram=${ram}GB`],
    [cpu <= 2, -20, `cpu=${cpu}`],
    [cpu > 2 && cpu <= 4, -8, `cpu=${cpu}`],
    [cpu >= 8, 10, `cpu=${cpu}`],
  ]
  const holding = rules.filter(([holds]) => holds)
  const sum = holding.reduce((total, [, points]) => total + points, 60)
  // With `saveData` on a 2g line the sum is 60 - 35 - 45 = -20, which becomes 0.
  const score = Math.min(100, Math.max(0, sum))
  const reason = holding.map(([, , name]) => name).join(',') || 'defaults'
  return { ...tierOf(score), score, reason, network, device }
}

/**
 * Each bound belongs to the level above it: 35 is already mid, and 75 is already high.
 */
function tierOf(score: number): Pick<NetworkTier, 'tier' | 'batchSize'> {
  if (score < 35) return { tier: 'low', batchSize: 1_000 }
  if (score < 55) return { tier: 'mid', batchSize: 2_000 }
  if (score < 75) return { tier: 'mid', batchSize: 3_000 }
  return { tier: 'high', batchSize: 10_000 }
}

export const probeNetworkTier = () => rateNetworkTier(readNetworkInfo(), readDeviceInfo())

/**
 * Must stay in ascending order, since `findLast` takes the last step that fits for the largest
 * one.
 */
const STEPS = [500, 1_000, 1_500, 2_000, 2_500, 3_000, 4_000, 5_000, 7_500, 10_000]
const clamp = (size: number, max = 10_000) => Math.min(max, Math.max(500, size))

/** The next batch size, after a batch of `rowCount` rows took the device `applyMs`. */
export function adaptBatchSize(
  current: number,
  { applyMs, rowCount, tierMax }: { applyMs: number; rowCount: number; tierMax?: number },
): number {
  // The negated comparison also catches NaN. A batch that says too little leaves the size as it is
  // within the limits, without rounding it to a step; a `current` of 0 becomes 3,000.
  if (rowCount < 50 || !(applyMs > 0)) return clamp(current || 3_000)
  const ceiling = clamp(tierMax ?? 10_000)
  const size = clamp(current || 3_000)
  // The ceiling also pulls down a size that was above it: 10,000 with a `tierMax` of 3,000 gives
  // at most 3,000.
  const wanted = clamp(Math.floor(size * growth(applyMs, applyMs / rowCount, size < ceiling)), ceiling)
  return STEPS.findLast(step => step <= wanted) ?? 500
}

/**
 * Slowness is tested first, and either measure alone is enough to shrink the batch. Growing needs
 * both to be quick and room below the ceiling.
 */
function growth(applyMs: number, msPerRow: number, mayGrow: boolean): number {
  if (msPerRow > 2.5 || applyMs > 8_000) return 0.55
  if (msPerRow > 1.2 || applyMs > 4_500) return 0.75
  if (mayGrow && msPerRow < 0.25 && applyMs < 1_200) return 1.35
  if (mayGrow && msPerRow < 0.45 && applyMs < 2_000) return 1.15
  return 1
}
