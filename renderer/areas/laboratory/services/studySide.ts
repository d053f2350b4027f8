import { asText } from '#core/kit/answers';

const SIDES: Record<string, string> = {
  left: 'left',
  right: 'right',
  bilateral: 'both sides',
  both: 'both sides',
};

/** What is examined, never without the side that was ordered: "Knee X-ray, left". */
export function withSide(study: unknown, laterality: unknown): string {
  const name = asText(study).trim();
  const side = SIDES[asText(laterality).toLowerCase()];
  const words = ` ${name.toLowerCase().replace(/[^a-z]+/g, ' ')} `;
  return [name, side && !words.includes(` ${side} `) && side].filter(Boolean).join(', ');
}
