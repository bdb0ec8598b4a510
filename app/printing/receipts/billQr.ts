import { create } from 'qrcode'
import { billLink } from '../../../common/sale/billLink'
import { authService } from '../../auth/authService'
import { getPublicOrigin } from '../../foundation/aboutServer'

export const getBillPublicShortUrl = (saleNumber: unknown) =>
  billLink(saleNumber, getPublicOrigin(), authService.user?.business_id)

/** A code as rows of squares, true for black. At level H crumpled paper can still be read. */
export function qrRows(text: string, errorCorrectionLevel: 'M' | 'Q' | 'H' = 'H'): boolean[][] {
  const { size, data } = create(text, { errorCorrectionLevel }).modules
  return Array.from({ length: size }, (_, row) =>
    Array.from({ length: size }, (_, column) => Boolean(data[row * size + column])),
  )
}

/** For pages, as a drawing that stays sharp at every size. */
export function qrSvg(text: string, width: string, quietSquares: number): string {
  const rows = qrRows(text)
  const side = rows.length + 2 * quietSquares
  const squares = rows.flatMap((row, y) =>
    row.flatMap((isBlack, x) => (isBlack ? [`M${x + quietSquares} ${y + quietSquares}h1v1h-1z`] : [])),
  )
  return (
    `<svg xmlns="http://www.w3.org/2000/svg" viewBox="0 0 ${side} ${side}" shape-rendering="crispEdges" ` +
    `style="display:block;width:${width};height:auto;background:#fff"><path d="${squares.join('')}"/></svg>`
  )
}
