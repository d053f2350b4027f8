/*
 * Defines which steps a request, transfer or return offers in each status, and what each one
 * sends, warns of and reports. `step` turns a short description into a full status action with the
 * settings they all share. The lists are looked up by kind and status, and their order matters,
 * because the first action offered becomes the main one of its row.
 */
import { type StatusAction, statusActionOf } from '#ui/dialogs/statusActions';
import { inPharmacyWords } from '../services/pharmacyErrors';
import { warehouseService as service, type WarehouseRecord } from '../services/warehouseService';
import { contentOf } from './warehouseWords';

const action = statusActionOf<WarehouseRecord>();

/**
 * Falls back to the count when there is no content to name, for example "3 item(s)".
 */
const whatOf = (record: WarehouseRecord) => contentOf(record) || `${record.itemCount ?? '—'} item(s)`;

/**
 * The parts in which steps differ; `step` fills in the rest.
 */
interface Step {
  label: string;
  send: (id: string) => Promise<unknown>;
  /**
   * Follows the reference in the message, so it starts in lower case and has no full stop.
   */
  done: string;
  /** What follows, where no other step takes it back. */
  warn?: (record: WarehouseRecord) => string;
  tone?: 'main' | 'critical';
}

/**
 * A step without `warn` gets false.
 */
const step = ({ label, send, done, warn, tone }: Step): StatusAction<WarehouseRecord> =>
  action({
    label,
    tone,
    warn: warn ?? false,
    needsConnection: true,
    keep: 'Back',
    // Just the id of the record is sent.
    send: ({ id }) => send(id).catch(inPharmacyWords()),
    done: ({ reference }) => `${reference} ${done}`,
  });

/**
 * Gives a function because `warn` is called with the record, which this text does not need.
 */
const ends = (what: string) => () => `${what} ends with it, and nothing is moved.`;

/**
 * Shared by pending and approved transfers: both can still be cancelled, and a received one
 * cannot.
 */
const CANCEL_TRANSFER = step({
  label: 'Cancel',
  tone: 'critical',
  send: service.cancelWarehouseTransfer,
  done: 'cancelled',
  warn: ends('The transfer'),
});

/** What each kind of record offers in its state. */
export const WAREHOUSE_STEPS = {
  requests: {
    pending: [
      step({ label: 'Approve', tone: 'main', send: service.approveWarehouseRequest, done: 'approved' }),
      step({
        label: 'Reject',
        tone: 'critical',
        send: service.rejectWarehouseRequest,
        done: 'rejected',
        warn: ends('The request'),
      }),
      step({
        label: 'Cancel',
        tone: 'critical',
        send: service.cancelWarehouseRequest,
        done: 'cancelled',
        warn: ends('The request'),
      }),
    ],
  },
  transfers: {
    pending: [
      step({ label: 'Approve', tone: 'main', send: service.approveWarehouseTransfer, done: 'approved' }),
      step({
        label: 'Reject',
        tone: 'critical',
        send: service.rejectWarehouseTransfer,
        done: 'rejected',
        warn: ends('The transfer'),
      }),
      CANCEL_TRANSFER,
    ],
    approved: [
      step({
        label: 'Received',
        tone: 'main',
        send: service.receiveWarehouseTransfer,
        done: 'received: it is on the shelf',
        // Receiving moves stock, so the warning names what moves and in which direction.
        warn: record => `From the warehouse to the pharmacy's shelves: ${whatOf(record)}.`,
      }),
      CANCEL_TRANSFER,
    ],
  },
  returns: {
    pending: [
      step({
        label: 'Accept',
        tone: 'main',
        send: service.approveWarehouseReturn,
        done: 'accepted',
        // Accepting a return moves stock the other way, from pharmacy to warehouse.
        warn: record => `From the pharmacy's shelves to the warehouse: ${whatOf(record)}.`,
      }),
      step({
        label: 'Reject',
        tone: 'critical',
        send: service.rejectWarehouseReturn,
        done: 'rejected',
        warn: ends('The return'),
      }),
    ],
  },
} satisfies Record<string, Record<string, readonly StatusAction<WarehouseRecord>[]>>;
