import { capital } from '#core/kit/words';
import { SIDES, type Side, type TympanogramEar } from './entRecords';

/** An ear as it is typed; empty is not measured. */
export interface TypedEar {
  flat: boolean;
  peakPressure: number | '';
  peakCompliance: number | '';
  ecv: number | '';
}
export const EMPTY_TYMPANOGRAM: TypedEar = { flat: false, peakPressure: '', peakCompliance: '', ecv: '' };

type Form = { testedOn: string } & Readonly<Record<Side, TypedEar>>;

/** Only what was found: an ear without anything was not tested. */
export const tympanogramBody = (form: Readonly<Record<Side, TypedEar>>) =>
  Object.fromEntries(
    SIDES.flatMap(side => {
      const { flat, ...values } = form[side];
      const measured = Object.entries(values).filter(([, value]) => value !== '');
      return flat || measured.length > 0
        ? [[side, { ...(flat && { flat }), ...Object.fromEntries(measured) }]]
        : [];
    }),
  );

export const checkTympanogram = (form: Form): Partial<Record<keyof Form, string>> => ({
  ...(!form.testedOn && { testedOn: 'When was it tested?' }),
  ...(Object.keys(tympanogramBody(form)).length === 0 && { right: 'Nothing was entered.' }),
});

/** "Peak −120 daPa, 0.6 ml · canal 1.1 ml": the canal stands in no drawing. */
export const measuredText = ({ peakPressure, peakCompliance, ecv }: Partial<TympanogramEar>): string => {
  const peak = [
    peakPressure !== undefined && `${String(peakPressure).replace('-', '−')} daPa`,
    peakCompliance !== undefined && `${peakCompliance} ml`,
  ].filter(Boolean);
  const parts = [peak.length > 0 && `peak ${peak.join(', ')}`, ecv !== undefined && `canal ${ecv} ml`];
  return capital(parts.filter(Boolean).join(' · '));
};
