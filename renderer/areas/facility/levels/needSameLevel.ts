/*
 * Loads a facility again by its name and throws if its level or planned change differs from what
 * the caller holds, so it has to be awaited before a decision is sent.
 */
import type { LevelledFacility } from '#core/access/policyRecords';
import { levelAuthorityService } from '#core/access/policyServices';
import { formatDay } from '#core/kit/dates';

/** Somebody else may have decided about the facility since it was opened: then this one looks again first. */
export async function needSameLevel({
  _id,
  name,
  levelCode,
  levelLabel,
  plannedFrom,
}: LevelledFacility): Promise<void> {
  const { rows } = await levelAuthorityService.listFacilities({ search: name, limit: 100 });
  // The search goes by name and may bring others, so the id picks the right one.
  const now = rows.find(each => each._id === _id);
  if (!now) return;
  const isSame =
    now.levelCode === levelCode && now.levelLabel === levelLabel && now.plannedFrom === plannedFrom;
  if (isSame) return;
  const planned =
    now.plannedFrom && `, and changes to ${now.plannedLevel || 'no level'} on ${formatDay(now.plannedFrom)}`;
  throw new Error(
    `Somebody else has changed ${name} meanwhile: it has ${now.levelLabel || 'no level'}${planned}. Look again, then decide.`,
  );
}
