/*
 * Turns work orders and inspections into rows of one shape, so that they can be listed, sorted and
 * added up together. jobRows drops what is cancelled or was done too long ago and sorts the rest;
 * hoursText adds up the hours of the rows it is given.
 */
import { wallTimeOf } from '#core/display/facilityTime';
import { serverNow } from '#core/http/serverTime';
import { plannedText } from '../jobs/jobRules';
import type { MaintenanceInspection, MaintenanceWorkOrder } from '../services/maintenanceRecords';
import { formatMaintenanceWhen } from '../shared/times';

/**
 * Exactly one of order and inspection is set, according to the record the row was made from.
 */
export interface JobRow {
  _id: string;
  kind: 'inspection' | 'servicing' | 'workorder';
  number: string;
  location: string;
  job: string;
  priority: string;
  /** Sorts as a text; nothing while nobody has planned it. */
  planned: string;
  plannedText: string;
  isStarted: boolean;
  isDone: boolean;
  /** Done on this device; the server hears of it later. */
  isSavedHere: boolean;
  doneAt: string;
  hours: number;
  order?: MaintenanceWorkOrder;
  inspection?: MaintenanceInspection;
}

/**
 * A day without a start time counts as 23:59, so it comes after the timed jobs of that day.
 * Without a day, planned stays empty.
 */
const ofOrder = (order: MaintenanceWorkOrder, today: string): JobRow => ({
  _id: order._id,
  number: order.number,
  location: order.location,
  job: order.title,
  order,
  kind: order.kind === 'servicing' ? 'servicing' : 'workorder',
  priority: order.priority || 'routine',
  planned: order.plannedDate && `${order.plannedDate}T${order.plannedStart || '23:59'}`,
  plannedText: plannedText(order, today),
  isStarted: order.startedAt !== '',
  isDone: order.status === 'completed',
  isSavedHere: order.savedHere === 'completed',
  doneAt: order.completedAt,
  hours: order.hours ?? 0,
});

/**
 * The planned moment becomes the zone's wall time in the same form as an order's, so both kinds
 * compare as text. An inspection adds 0 hours to the week's sum.
 */
const ofInspection = (inspection: MaintenanceInspection, zone?: string): JobRow => {
  const { request, plannedAt } = inspection;
  const wall = wallTimeOf(plannedAt, zone);
  return {
    _id: inspection._id,
    number: inspection.number,
    kind: 'inspection',
    inspection,
    location: request?.departmentName || request?.location || '',
    job: request?.description ?? '',
    priority: request?.priority || 'routine',
    doneAt: inspection.doneAt,
    hours: 0,
    planned: wall ? `${wall.day}T${wall.time}` : '',
    plannedText: formatMaintenanceWhen(plannedAt, zone) || 'When you can',
    isStarted: inspection.startedAt !== '',
    isDone: inspection.status === 'completed',
    isSavedHere: inspection.savedHere === 'completed',
  };
};

/**
 * A new priority has to be added here: an unknown one gives -1 and would come before emergency.
 */
const ORDER = ['emergency', 'urgent', 'routine'];
/**
 * Seven times 24 hours back from now, not a calendar week.
 */
const WEEK = 7 * 86_400_000;

/** What somebody has to do, the most urgent first, and what they have done in the last seven days. */
export function jobRows(
  {
    orders,
    inspections,
  }: { orders: readonly MaintenanceWorkOrder[]; inspections: readonly MaintenanceInspection[] },
  today: string,
  zone?: string,
  now = serverNow().getTime(),
): JobRow[] {
  const all = [
    ...orders.filter(({ status }) => status !== 'cancelled').map(order => ofOrder(order, today)),
    ...inspections.filter(({ status }) => status !== 'cancelled').map(each => ofInspection(each, zone)),
  ];
  // A job done exactly seven days ago is already out, and so is one whose time cannot be read. The
  // '9' puts rows without a date behind years that begin with 2. Rows equal in everything keep
  // their order, work orders before inspections.
  return all
    .filter(({ isDone, doneAt }) => !isDone || now - Date.parse(doneAt) < WEEK)
    .sort(
      (a, b) =>
        ORDER.indexOf(a.priority) - ORDER.indexOf(b.priority) ||
        (a.planned || '9').localeCompare(b.planned || '9') ||
        // Of what nobody has planned, the servicing that is due first.
        (a.order?.serviceDue || '9').localeCompare(b.order?.serviceDue || '9'),
    );
}

export const hoursText = (rows: readonly JobRow[]): string =>
  `${rows.reduce((sum, { hours }) => sum + hours, 0).toFixed(1)} h`;
