/*
 * Worker that hashes a secret sent alone and compares one sent with a stored hash, so the slow
 * bcrypt work leaves the main thread free.
 */
import { parentPort } from 'node:worker_threads'
import { compareSync, hashSync } from 'bcryptjs'

/**
 * The cost is written into each bcrypt hash, so a change here touches new hashes only and old ones
 * can still be compared.
 */
const COST = 10

function matches(secret: string, storedHash: string): boolean {
  try {
    return compareSync(secret, storedHash)
  } catch {
    // What is stored is no hash.
    return false
  }
}

parentPort?.on('message', ([secret, storedHash]: [string, string?]) =>
  parentPort?.postMessage(storedHash === undefined ? hashSync(secret, COST) : matches(secret, storedHash)),
)
