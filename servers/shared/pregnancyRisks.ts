import { medicationOrderOf } from '#areas/pharmacy/services/medicationOrder';
import { type MedicineConcern, pregnancyConcerns } from '#core/clinical/medicineChecks';
import { medicineFactsOf } from '#core/clinical/medicineFacts';
import { isAcuteRisk } from '#core/clinical/pregnancy';
import type { Call } from '../kit/routes';
import type { Row } from '../kit/table';
import { todayOf } from '../kit/wallClock';
import type { Patient } from '../sample/patients';
import { tellWhoWaits } from './calledOff';
import type { Enrolment } from './enrolments';
import { latestFetalHeart, latestPressure, type Pregnancy, riskFlagsOf } from './maternity';
import { courseMedicinesOf, currentMedicinesOf } from './medicines';
import { isForgotten, isPregnant, pregnancyNow, riskAfterBirth } from './pregnancyNow';

interface HarmfulMedicine {
  order: Row;
  name: string;
  concern: MedicineConcern;
}

/** What a pregnant woman takes and must not: most of it was ordered before anybody knew. */
function harmfulMedicines(call: Call, patientId: string): HarmfulMedicine[] {
  const pregnancy = pregnancyNow(call, patientId);
  if (!pregnancy) return [];
  const ofCourses = courseMedicinesOf(call, patientId).map(each => ({ ...each, _id: '', patientId }));
  return [...currentMedicinesOf(call, patientId), ...ofCourses].flatMap(row => {
    const order = medicationOrderOf(row);
    const { name } = medicineFactsOf(order);
    const concern = pregnancyConcerns(
      { medicationName: name, form: order.form, route: order.route },
      pregnancy,
    ).find(({ severity }) => severity === 'critical');
    return concern ? [{ order: row, name, concern }] : [];
  });
}

/** Writes down what a clinic was told. Whoever has ordered what harms the child did not know of it: they hear at once. */
export function tellingOfPregnancy<T>(
  call: Call,
  { patientId, facilityId }: Pick<Enrolment, 'patientId' | 'facilityId'>,
  change: () => T,
): T {
  const isKnown = isPregnant(call, patientId);
  const changed = change();
  if (isKnown) return changed;
  for (const { order, concern } of harmfulMedicines(call, patientId))
    tellWhoWaits(call, order, facilityId, {
      title: 'Pregnant: a medicine harms the child',
      text: `${concern.message} ${concern.advice}`,
      toOthers: 'is pregnant, and takes a medicine that harms the child',
      type: 'prescription',
      priority: 'high',
    });
  return changed;
}

function flagsNow(call: Call, pregnancy: Pregnancy): string[] {
  const mother = call.table<Patient>('ehr:patients').get(pregnancy.patientId);
  return riskFlagsOf(pregnancy, mother, todayOf(call), {
    pressure: latestPressure(call, pregnancy),
    fetalHeart: latestFetalHeart(call, pregnancy),
  });
}

/** Why a running pregnancy needs more than the usual care, as things stand now. */
export function risksNow(call: Call, pregnancy: Pregnancy): string[] {
  const taken = harmfulMedicines(call, pregnancy.patientId).map(({ name }) => name);
  return [...[...new Set(taken)].map(name => `Takes ${name}: harms the child`), ...flagsNow(call, pregnancy)];
}

/** Whether mother or child are in danger now, until six weeks after the birth. */
export const isPregnancyAcute = (call: Call, pregnancy: Pregnancy): boolean =>
  !isForgotten(call, pregnancy) &&
  (pregnancy.status === 'active' ? flagsNow(call, pregnancy) : riskAfterBirth(call, pregnancy)).some(
    isAcuteRisk,
  );
