/*
 * Runs callOutside for the thread that started this one; calls may overlap, so each answer carries
 * its question's id, with null and a message on failure.
 */
import { parentPort } from 'node:worker_threads'
import { callOutside, type PublicRequest } from './callOutside'

parentPort?.on('message', async ([id, address, asked]: [number, string, PublicRequest]) => {
  try {
    parentPort?.postMessage([id, await callOutside(address, asked)])
  } catch (error) {
    parentPort?.postMessage([id, null, error instanceof Error ? error.message : String(error)])
  }
})
