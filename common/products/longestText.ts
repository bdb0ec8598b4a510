/** Of a product's texts. Every bill reads its goods whole, and no description is nearly as long. */
export const LONGEST_TEXT = 5000
