import { vocabulary } from '#ui/badges/vocabulary';

export * from './services/cateringWords';

export const CATERING_REQUEST_STATUSES = vocabulary({
  new: ['Sent', 'orange'],
  sent: ['Sent', 'orange'],
  accepted: ['Accepted', 'info'],
  declined: ['Declined', 'critical'],
  delivered: ['Delivered', 'good'],
  cancelled: ['Cancelled', 'gray'],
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
  sent: ['Waiting', 'orange'],
  part_received: ['Part received', 'info'],
  received: ['Received', 'good'],
  cancelled: ['Cancelled', 'gray'],
});
