/*
 * Shows one picture of a product at a time, with a dot and a thumbnail for each when there are
 * several. Swipes, dots and thumbnails all set the same index, which picks the large picture and
 * highlights its dot and thumbnail.
 */
import { useRef, useState } from 'react'
import type { ShopProduct } from '../../../common/shop/catalogue'
import { classes } from '../../ui/classes'
import { Photo } from '../parts/Photo'
import { StockMark } from './marks'

/**
 * A finger must travel further than this sideways, in CSS pixels, so a tap or a small slip doesn't
 * change the picture.
 */
const SWIPE_PX = 40

export function Gallery({ product }: { product: ShopProduct }) {
  // A product without images falls back to its thumbnail, so the list has at least one entry and
  // index 0 exists.
  const pictures = product.images.length > 0 ? product.images : [product.thumbnail]
  const [shown, setShown] = useState(0)
  // A ref, because the start of a touch changes nothing on screen and needs no redraw.
  const touchedAt = useRef(0)

  // Moving left goes forward: from 300 to 220 gives 80, whose sign is 1, so the next picture
  // shows. Moving right gives -1. At either end the step would leave the list and is dropped, so
  // the pictures don't wrap round.
  function swipeTo(x: number) {
    const way = touchedAt.current - x
    const next = shown + Math.sign(way)
    if (Math.abs(way) > SWIPE_PX && next >= 0 && next < pictures.length) setShown(next)
  }

  return (
    <div className="grid grid-cols-1 content-start gap-2">
      <div
        className="relative overflow-hidden rounded-card border border-line"
        onTouchStart={event => {
          touchedAt.current = event.changedTouches[0]?.clientX ?? 0
        }}
        onTouchEnd={event => swipeTo(event.changedTouches[0]?.clientX ?? touchedAt.current)}
      >
        <Photo address={pictures[shown]} alt={product.name} className="w-full bg-surface" isWhole />
        <StockMark product={product} isLong />
        {pictures.length > 1 && (
          <div className="absolute inset-x-0 bottom-1 flex justify-center">
            {pictures.map((picture, index) => (
              <button
                key={picture}
                type="button"
                aria-label={`Image ${index + 1}`}
                aria-current={index === shown}
                className="p-2"
                onClick={() => setShown(index)}
              >
                <span
                  className={classes(
                    'block size-2 rounded-full',
                    index === shown ? 'bg-accent' : 'bg-muted/50',
                  )}
                />
              </button>
            ))}
          </div>
        )}
      </div>
      {pictures.length > 1 && (
        <div className="flex gap-2 overflow-x-auto">
          {pictures.map((picture, index) => (
            <button
              key={picture}
              type="button"
              aria-label={`Show picture ${index + 1}`}
              className={classes(
                'rounded-control border-2',
                index === shown ? 'border-accent' : 'border-line',
              )}
              onClick={() => setShown(index)}
            >
              <Photo address={picture} className="w-16 rounded-[8px] bg-raised" />
            </button>
          ))}
        </div>
      )}
    </div>
  )
}
