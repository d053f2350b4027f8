/*
 * Turns the risk records of an answer into labelled, coloured rows for display.
 */
import { asNumber, asText, firstOf, listOf } from '#core/kit/answers';
import { predictiveRiskLevel } from '../vocabulary';

/** Where an outbreak is likely, the highest score first. */
export const riskRows = (answer: unknown) =>
  listOf(answer, 'districts', 'risks')
    .map(row => {
      // Rounded before colour and order are taken from it, so both fit the shown number: 49.6
      // counts as 50. A missing score counts as 0.
      const value = Math.round(asNumber(firstOf(row.riskScorePercent, row.score, row.percentage)) ?? 0);
      return {
        label: asText(firstOf(row.disease, row.leadingProgramme, row.label)) || 'Outbreak',
        region: asText(firstOf(row.districtName, row.region, row.districtCode, row.name)) || undefined,
        value,
        color: predictiveRiskLevel(value).color,
      };
    })
    .sort((a, b) => b.value - a.value);
