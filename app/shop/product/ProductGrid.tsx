/*
 * Lays products out as a grid of cards, each with a picture, stock mark, favourite button, chat
 * link and price. A press on a card opens the product, while the buttons on its picture act on
 * their own. The chat message and the cart button depend on whether the product is in stock.
 */
import { memo } from 'react'
import type { ShopProduct } from '../../../common/shop/catalogue'
import { buildProductInquiryMessage, buildSingleItemOrderMessage } from '../../../common/shop/messages'
import { IconButton } from '../../ui/controls/IconButton'
import { cart } from '../../ui/controls/icons'
import { CHAT_GREEN, ChatLink } from '../parts/chat'
import { Photo } from '../parts/Photo'
import { openProduct } from '../state/navigation'
import { useShop } from '../state/shop'
import { addToCart } from '../state/shopper'
import { FavouriteButton, Price, StockMark } from './marks'

/**
 * Cards are keyed by product id, so ids must be unique within the list. Cards keep their identity
 * when the list grows or changes order.
 */
export function ProductGrid({ products }: { products: ShopProduct[] }) {
  return (
    <ul className="grid grid-cols-2 gap-3 sm:grid-cols-3 sm:gap-5 wide:grid-cols-4 xl:grid-cols-5">
      {products.map(product => (
        <ShopProductCard key={product.id} product={product} />
      ))}
    </ul>
  )
}

/**
 * Memoised on the product object: when a longer list is drawn, cards whose object is the same are
 * skipped. A fresh copy of a product redraws its card, and so does a change in what useShop
 * supplies.
 */
const ShopProductCard = memo(({ product }: { product: ShopProduct }) => {
  const { shop, storeName, chatLink } = useShop()
  // The currency belongs to the shop, not to the product, so it is added here for the message
  // builders.
  const priced = { ...product, currency: shop.currency }
  // A product in stock gets an order for one piece, a sold-out one a question about it. The link's
  // name further down makes the same choice, so change them together.
  const message = product.in_stock
    ? buildSingleItemOrderMessage(priced, 1, storeName)
    : buildProductInquiryMessage(priced, storeName)
  return (
    <li className="relative flex flex-col overflow-hidden rounded-card border border-line bg-surface">
      <div className="relative">
        <Photo address={product.thumbnail} className="w-full bg-raised" />
        <StockMark product={product} />
        <FavouriteButton id={product.id} className="absolute top-1.5 right-1.5 z-1 rounded-full bg-bg/85" />
        <div className="absolute right-1.5 bottom-1.5 z-1 flex gap-1.5">
          <ChatLink
            href={chatLink(message)}
            name={product.in_stock ? 'Order via WhatsApp' : 'Inquire on WhatsApp'}
            className={`ui-btn--icon rounded-full ${CHAT_GREEN}`}
          />
          {product.in_stock && (
            <IconButton
              name="Add to cart"
              icon={cart}
              iconSize={20}
              variant="primary"
              className="rounded-full"
              onClick={() => addToCart(product)}
            />
          )}
        </div>
      </div>
      <div className="flex flex-1 flex-col gap-0.5 p-3">
        {product.brand && <p className="truncate text-xs text-muted">{product.brand}</p>}
        {/* Its box is the whole card; the buttons on the picture lie above it. */}
        <button
          type="button"
          className="text-left font-medium after:absolute after:inset-0"
          onClick={() => openProduct(product)}
        >
          <span className="line-clamp-2">{product.name}</span>
        </button>
        {product.variant && <p className="truncate text-sm text-muted">{product.variant}</p>}
        <p className="mt-auto pt-1.5">
          <Price product={product} />
        </p>
      </div>
    </li>
  )
})
