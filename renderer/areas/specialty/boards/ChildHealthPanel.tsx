/*
 * Draws a child's weight, height and MUAC against age, above the vaccine plan. One load fetches
 * the growth log and the weighings together, merges them, and turns each date into an age in
 * months. The three charts share that one list of points and each picks its own field from it. The
 * intake forms appear only while no support facility is set.
 */
import { SimpleGrid, Stack } from '@mantine/core';
import { getSupportFacility } from '#areas/departments/services/departmentCalls';
import { patientService } from '#areas/patients/services/patientService';
import { withWeighings } from '#areas/registries/services/childMeasurements';
import { VaccinePlanPanel } from '#areas/registries/shared/VaccinePlanPanel';
import { ARM_LIMITS } from '#core/clinical/malnutrition';
import { dateOnly, parseDay, parseMoment } from '#core/kit/dates';
import { Loaded } from '#ui/data/Loaded';
import { useLoaded } from '#ui/data/useLoaded';
import { patientName } from '#ui/people/patientFacts';
import type { SpecialtyPanelProps } from '../shared/clinicTypes';
import { type GrowthPoint, GrowthTrendByAge } from '../shared/GrowthTrendByAge';
import { IntakeFormsPanel } from '../shared/IntakeFormsPanel';

/**
 * A mean month in milliseconds: 365.25 days / 12 = 30.4375 days.
 */
const MONTH = 30.4375 * 86_400_000;
const MOST_WEIGHINGS = 500;
const MUAC_LIMITS = [
  { y: ARM_LIMITS.moderate, colour: 'orange.6' },
  { y: ARM_LIMITS.severe, colour: 'red.7' },
];

/** All that was measured of a child, wherever, by the age that it had. */
async function growthOf(patientId: string, dateOfBirth: string, signal: AbortSignal): Promise<GrowthPoint[]> {
  // If either request fails, the whole load fails, so no chart is drawn from half of the
  // measurements.
  const [logged, weighings] = await Promise.all([
    patientService.getGrowthHistory(patientId, signal),
    patientService.getWeightHistory(patientId, MOST_WEIGHINGS, signal),
  ]);
  const born = parseDay(dateOnly(dateOfBirth))?.getTime();
  const rows = logged.map(({ recordedAt, weight, height, muac }) => ({
    rawDate: recordedAt,
    weight,
    height,
    muac,
  }));
  // Returning an empty array drops a row whose date can't be read. An unreadable date of birth
  // drops every row, because no age can be worked out.
  return withWeighings(rows, weighings).flatMap(({ rawDate, weight, height, muac }) => {
    const at = parseMoment(rawDate)?.getTime();
    if (at === undefined || born === undefined) return [];
    // Multiplying by ten before rounding keeps one decimal: 100 days gives 32.85, rounded to 33,
    // so 3.3 months. A measurement dated before the birth is put at age 0.
    return [{ ageMonths: Math.max(0, Math.round((10 * (at - born)) / MONTH) / 10), weight, height, muac }];
  });
}

/** What the board tells of a child: how it grows, and its vaccines. The department's forms stand below. */
export function ChildHealthPanel(props: SpecialtyPanelProps) {
  const { patientId, dateOfBirth, mrn } = props.enrolment;
  const growth = useLoaded({
    choice: [patientId, dateOfBirth],
    load: signal => growthOf(patientId, dateOfBirth, signal),
    changes: ['growth', 'patient-vitals'],
  });
  return (
    <Stack gap="md" align="stretch">
      <Loaded from={growth} failed="The measurements could not be loaded." isEmpty={() => false}>
        {points => (
          <SimpleGrid cols={{ base: 1, lg: 3 }}>
            <GrowthTrendByAge title="Weight" unit="kg" points={points} field="weight" />
            <GrowthTrendByAge title="Height" unit="cm" points={points} field="height" />
            <GrowthTrendByAge title="MUAC" unit="cm" points={points} field="muac" refs={MUAC_LIMITS} />
          </SimpleGrid>
        )}
      </Loaded>
      <VaccinePlanPanel
        patientId={patientId}
        childName={patientName(props.enrolment)}
        childMrn={mrn}
        onChanged={props.onChanged}
      />
      {/* Forms are those of one's own facility. */}
      {!getSupportFacility() && <IntakeFormsPanel {...props} />}
    </Stack>
  );
}
