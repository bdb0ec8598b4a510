import type { CatalogFile } from '../../../../common/imports/catalog'
import { SharedImportClient } from './sharedImportClient'

/** A client for one action on the files of a business. */
export function withClient<Result>(
  userId: number,
  { businessId, branchId }: Pick<CatalogFile, 'businessId' | 'branchId'>,
  work: (client: SharedImportClient) => Promise<Result>,
): Promise<Result> {
  const client = new SharedImportClient(userId, businessId, branchId)
  return work(client).finally(() => client.close())
}
