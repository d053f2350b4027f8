/*
 * Lays out the laboratory's calendar from 14 days ago to 21 days ahead. Each day gets the daily
 * plans followed by those of its weekday, and the day's distance from today decides the status.
 * The position of a plan within its day feeds its id, assignee and status, so inserting a plan
 * also changes the ones after it.
 */
import { type Sample, sampleId } from '../kit/sample';
import { LABORATORY_ID } from './facilities';

/**
 * The fourth and fifth entries differ: minute is when the plan starts within the hour, minutes is
 * how long it lasts. The last entry is spread over the finished record and would override a field
 * of the same name.
 */
type Plan = [title: string, type: string, hour: number, minute: number, minutes: number, more?: object];

const STAFF = ['Linda Vele', 'Steven Aopi', 'Moses Hane'];
const DAILY: Plan[] = [
  ['Morning controls', 'qc_check', 7, 0, 45, { location: 'Chemistry' }],
  ['Ward round for samples', 'sample_pickup', 8, 30, 60, { location: 'Medical ward' }],
  ['Handover to the night', 'team_meeting', 19, 30, 20, { location: 'Bench office' }],
];
/** By weekday, Sunday first. */
const WEEKLY: Plan[][] = [
  [],
  [['Stock count of reagents', 'stock_take', 14, 0, 90, { location: 'Cold room' }]],
  [['Service of the chemistry analyser', 'maintenance', 9, 10, 170, { location: 'Chemistry' }]],
  [
    ['Case discussion with the reference laboratory', 'video_meeting', 11, 0, 45],
    ['Training: blood cultures', 'training', 11, 30, 60, { location: 'Microbiology' }],
  ],
  [['Delivery of reagents', 'delivery', 10, 0, 30, { location: 'Back entrance' }]],
  [['Weekly review of rejected samples', 'team_meeting', 15, 0, 40, { location: 'Bench office' }]],
  [],
];

/** What the laboratory has planned for five weeks around today. */
export function laboratoryPlans(sample: Sample): object[] {
  // Place 0 becomes -14 and place 35 becomes 21, both included, with today at 0.
  return Array.from({ length: 36 }, (_, place) => place - 14).flatMap(offset => {
    // A date with a time but no zone is read as local time, as getDay is. The bare date would be
    // read as UTC and could give the day before in zones behind it.
    const weekday = new Date(`${sample.day(offset)}T12:00:00`).getDay();
    // The end is passed as start minute plus duration, which can exceed 59: the analyser's service
    // is hour 9 and minute 10 + 170 = 180, meaning noon.
    return [...DAILY, ...(WEEKLY[weekday] ?? [])].map(([title, type, hour, minute, minutes, more], index) => {
      const _id = sampleId('laboratory plan', `${sample.day(offset)} ${index}`);
      // Used for today only. The daily plans take the first three and the first weekly one is
      // pending; a fifth plan, as on Wednesdays, starts again with in_progress.
      const states = ['in_progress', 'accepted', 'scheduled', 'pending'];
      return {
        _id,
        id: _id,
        facilityId: LABORATORY_ID,
        laboratoryId: LABORATORY_ID,
        title,
        type,
        startTime: sample.time(offset, hour, minute),
        endTime: sample.time(offset, hour, minute + minutes),
        assigneeName: STAFF[(index + Math.abs(offset)) % STAFF.length],
        status: offset < 0 ? 'completed' : offset > 0 ? 'scheduled' : states[index % states.length],
        createdAt: sample.time(-30, 9),
        ...more,
      };
    });
  });
}
