import { refuse } from '../kit/answers';
import { type Call, routes } from '../kit/routes';
import { clinic, harbour, hilltop } from '../sample/facilities';

/** What one facility may use; its identifier is the facility's. Every answer carries the version. */
export interface FacilityFeaturesRow {
  version: number;
  features: Record<string, string>;
  levelCode: string;
  levelLabel: string;
  schemeName: string;
  provisional: boolean;
}

const FEATURES =
  'ipd beds operating_theatres registry immunization maintenance catering research forms.custom'.split(' ');

const level = (_id: string, levelCode: string, levelLabel: string, states: Record<string, string> = {}) => ({
  _id,
  version: 1,
  features: { ...Object.fromEntries(FEATURES.map(feature => [feature, 'enabled'])), ...states },
  levelCode,
  levelLabel,
  schemeName: 'Papua New Guinea service levels',
  provisional: false,
});

const own = (call: Call) =>
  call.table<FacilityFeaturesRow>('facility-features').get(call.facilityId) ??
  refuse(404, 'This facility has no feature set');

export default routes(ehr => {
  ehr.sample('facility-features', () => [
    level(harbour._id, 'L6', 'Provincial hospital'),
    level(hilltop._id, 'L4', 'District hospital', { research: 'disabled', catering: 'read_only' }),
    level(clinic._id, 'L2', 'Urban clinic', {
      ipd: 'disabled',
      beds: 'disabled',
      operating_theatres: 'disabled',
    }),
  ]);
  ehr.get('/facility-features/me', call => {
    const { version, ...features } = own(call);
    return { ...features, featuresVersion: version };
  });
  ehr.put(
    '/facility-features/me/:feature',
    call => {
      const { _id, version, features } = own(call);
      const state = String(call.body.state);
      if (!['enabled', 'read_only', 'disabled'].includes(state)) refuse(400, 'Unknown state');
      return call.table<FacilityFeaturesRow>('facility-features').update(_id, {
        version: version + 1,
        features: { ...features, [call.params.feature]: state },
      });
    },
    { roles: ['admin'] },
  );
});
