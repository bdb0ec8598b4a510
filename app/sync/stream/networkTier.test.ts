/*
 * Checks the rating and the batch sizes against figures worked out by hand. Facts are laid over a
 * base where nothing is known, so that only the named ones score.
 */
import { expect, test } from 'vitest'
import { adaptBatchSize, type DeviceFacts, type NetworkFacts, rateNetworkTier } from './networkTier'

const network: NetworkFacts = { effectiveType: null, downlink: null, rtt: null, saveData: false }
const device: DeviceFacts = { deviceMemoryGb: null, cpuCores: null }
const fast = { ...network, effectiveType: '4g', downlink: 12, rtt: 50 }

// Points are added to 60: a downlink of 5 gives 10 and an rtt of 500 takes 12, hence 58.
test.each([
  { facts: {}, score: 60, batchSize: 3_000, reason: 'defaults' },
  { facts: { saveData: true, effectiveType: '2g' }, score: 0, batchSize: 1_000, reason: 'saveData,2g' },
  { facts: { effectiveType: '3g' }, score: 35, batchSize: 2_000, reason: '3g' },
  { facts: { effectiveType: '4g' }, score: 75, batchSize: 10_000, reason: '4g' },
  { facts: { downlink: 5, rtt: 500 }, score: 58, batchSize: 3_000, reason: 'downlink=5,rtt=500' },
])('a connection rated $score gets batches of $batchSize', ({ facts, ...rated }) => {
  expect(rateNetworkTier({ ...network, ...facts }, device)).toMatchObject(rated)
})

test('a strong device on a good line', () => {
  // 60 + 15 + 20 + 10 + 15 + 10 makes 130, which is cut to 100.
  const rated = rateNetworkTier(fast, { deviceMemoryGb: 8, cpuCores: 8 })
  expect(rated).toMatchObject({
    tier: 'high',
    score: 100,
    reason: '4g,downlink=12,rtt=50,ram=8GB,cpu=8',
  })
})

// Slow rows take 6 ms each, so 3,000 × 0.55 = 1,650 falls to the step 1,500. The long batch needs
// only 0.9 ms a row but more than 8,000 ms in all, so 5,500 falls to 5,000.
test.each([
  { name: 'slow rows', current: 3_000, applyMs: 6_000, rowCount: 1_000, next: 1_500 },
  { name: 'a long batch', current: 10_000, applyMs: 9_000, rowCount: 10_000, next: 5_000 },
  { name: 'a quick batch', current: 3_000, applyMs: 500, rowCount: 3_000, next: 4_000 },
  {
    name: 'as much as the line takes',
    current: 3_000,
    applyMs: 500,
    rowCount: 3_000,
    tierMax: 3_000,
    next: 3_000,
  },
  { name: 'too few rows to judge', current: 2_750, applyMs: 500, rowCount: 49, next: 2_750 },
])('$name: $current becomes $next', ({ current, next, ...batch }) => {
  expect(adaptBatchSize(current, batch)).toBe(next)
})
