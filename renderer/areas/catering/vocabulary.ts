/*
 * Holds the words and tones that catering statuses are shown with, and the choices of the request
 * filter.
 */
import { vocabulary } from '#ui/badges/vocabulary';

export * from './services/cateringWords';

/**
 * The statuses new and sent both read as Sent, so the word on a badge does not tell which of the
 * two is stored.
 */
export const CATERING_REQUEST_STATUSES = vocabulary({
  new: ['Sent'],
  sent: ['Sent'],
  accepted: ['Accepted'],
  declined: ['Declined'],
  delivered: ['Delivered', 'good'],
  cancelled: ['Cancelled'],
});

export const CATERING_REQUEST_FILTERS = [
  { value: 'all', label: 'All' },
  { value: 'new', label: 'Sent' },
  { value: 'accepted', label: 'Accepted' },
  { value: 'delivered', label: 'Delivered' },
  { value: 'declined', label: 'Declined' },
  { value: 'cancelled', label: 'Cancelled' },
];

export const REQUISITION_STATUS_PILLS = vocabulary({
  sent: ['Waiting'],
  part_received: ['Part received', 'info'],
  received: ['Received', 'good'],
  cancelled: ['Cancelled'],
});
