import { code, number, person, type RecordBy, recordReader, text } from '#core/kit/records';

/** What screens know of an alert that a rule has raised, and under which names the server sends it. */
export const SURVEILLANCE_ALERT = {
  title: text('title', 'name'),
  summary: text('summary', 'sub', 'description', 'message'),
  programme: text('programme', 'programCode', 'category'),
  programCode: text('programCode'),
  /** Where it fired. */
  place: text('facilityName', 'facility.name', 'facility', 'geographyCode'),
  geographyCode: text('geographyCode'),
  indicatorCode: text('indicatorCode'),
  /** The server's own words for how long ago it was, shown as they come. */
  generated: text('generated', 'ageHumanized'),
  createdAt: text('createdAt', 'created_at'),
  /** As the server words it: "critical", "High", "watch". */
  severity: text('severity'),
  /** new, acknowledged, investigating, resolved */
  status: code('status'),
  /** Who did the last step. */
  handledBy: person('handledByName', 'handledBy'),
  observedDate: text('observedDate'),
  observedValue: number('observedValue'),
  baselineValue: number('baselineValue'),
};

export const surveillanceAlertOf = recordReader('alert', SURVEILLANCE_ALERT, 'cards');
export type SurveillanceAlert = RecordBy<typeof surveillanceAlertOf>;

/** What changes the alerts. A tally may raise one as it comes in: whoever has sent it would look for it at once. */
export const ALERT_CHANGES: readonly string[] = ['surveillance-alerts', 'surveillance-gp-captures'];
