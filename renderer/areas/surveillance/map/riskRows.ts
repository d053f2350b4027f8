import { asNumber, asText, firstOf, listOf } from '#core/kit/answers';

const COLORS = [
  [75, '#EF4444'],
  [50, '#F97316'],
  [25, '#EAB308'],
  [0, '#22C55E'],
] as const;

/** Where an outbreak is likely, the highest score first. */
export const riskRows = (answer: unknown) =>
  listOf(answer, 'districts', 'risks')
    .map(row => {
      const value = Math.round(asNumber(firstOf(row.riskScorePercent, row.score, row.percentage)) ?? 0);
      return {
        label: asText(firstOf(row.disease, row.leadingProgramme, row.label)) || 'Outbreak',
        region: asText(firstOf(row.districtName, row.region, row.districtCode, row.name)) || undefined,
        value,
        color: COLORS.find(([from]) => value >= from)?.[1] ?? '#22C55E',
      };
    })
    .sort((a, b) => b.value - a.value);
