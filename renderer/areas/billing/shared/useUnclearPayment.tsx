/** For whoever takes money: whether a payment without an answer arrived. */
export { useUnclear as useUnclearPayment } from '#ui/data/useUnclear';
