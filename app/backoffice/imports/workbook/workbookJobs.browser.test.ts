/*
 * Runs the workbook jobs in a real browser, with its canvas, worker and private file system. One
 * test follows a photo through compression and reading. The other writes progress to a file twice,
 * then changes the file behind the program's back and expects a refusal.
 */
import { unzipSync, zipSync } from 'fflate'
import { expect, test } from 'vitest'
import { addPhoto, supplierWorkbook } from '../../../../common/imports/workbook/testing'
import { compressSharedWorkbook, parseLoadListWorkbook } from './workbookJobs'
import { writeProgressToOriginalFile } from './writeOriginal'

const kettles = (G: number) => supplierWorkbook([{ B: 'K1', D: 'Kettle', G }], sheet => addPhoto(sheet, 2))

test('a large photo is shared as a small JPEG on white', async () => {
  const canvas = new OffscreenCanvas(4000, 3000)
  // Nothing is drawn, so the picture is transparent throughout, and the white pixel found at the
  // end has to come from the compression.
  canvas.getContext('2d')
  const png = new Uint8Array(await (await canvas.convertToBlob()).arrayBuffer())
  const large = zipSync({ ...unzipSync(await kettles(10)), 'xl/media/image1.png': png }, { level: 0 })
  const shared = await parseLoadListWorkbook(await compressSharedWorkbook(large))
  const photo = await createImageBitmap(
    shared.imageFile(shared.sheets[0]?.rows[0]?.imagePath ?? '') ?? new Blob(),
  )
  expect([photo.width, photo.height]).toEqual([960, 720])
  const paper = new OffscreenCanvas(1, 1).getContext('2d')
  paper?.drawImage(photo, 0, 0)
  expect([...(paper?.getImageData(0, 0, 1, 1).data ?? [])]).toEqual([255, 255, 255, 255])
})

test('the file on disk keeps the receipts that it holds, and is left alone once its items were changed', async () => {
  const handle = await (await navigator.storage.getDirectory()).getFileHandle('March.xlsx', { create: true })
  const put = async (bytes: Uint8Array<ArrayBuffer>) =>
    new Blob([bytes]).stream().pipeTo(await handle.createWritable())
  const onDisk = async () =>
    parseLoadListWorkbook(new Uint8Array(await (await handle.getFile()).arrayBuffer()))
  const progress = (id: string) => ({ 'Load:2': { receipts: [{ id, row_id: 'Load:2', quantity: 3 }] } })
  await put(await kettles(10))
  const workbook = await onDisk()
  await writeProgressToOriginalFile({ handle }, workbook, progress('first'))
  // The workbook in memory was read before either write and does not know the first receipt. The
  // sum of 3 + 3 = 6 is reached when the receipt found on disk is kept beside the new one.
  await writeProgressToOriginalFile({ handle }, workbook, progress('second'))
  expect((await onDisk()).sheets[0]?.rows[0]?.importSummary.imported).toBe(6)

  // The same row now has 11 in place of 10, so it is no longer the item that the progress was
  // counted for.
  await put(await kettles(11))
  await expect(writeProgressToOriginalFile({ handle }, workbook, progress('third'))).rejects.toThrow(
    'items changed',
  )
})
