import { deleteAndRecreateDB } from './clearing'

/** For tests: the next operation creates the offline database anew. */
export async function withoutOfflineDB(): Promise<void> {
  await deleteAndRecreateDB({ acceptLoss: true })
}
