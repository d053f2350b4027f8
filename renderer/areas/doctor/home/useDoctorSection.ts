import { type LoadedState, type LoadRequest, useLoaded } from '#ui/data/useLoaded';
import { type DoctorSection, type LastKnown, readOrLastKnown } from '../services/doctorSnapshot';

/** `useLoaded` for a part of the doctor's day: out of reach of the server it shows what that said last. */
export function useDoctorSection<T>(
  doctorId: string,
  section: DoctorSection,
  request: LoadRequest<T>,
): LoadedState<T> {
  const { load, choice = [], when = true } = request;
  const state = useLoaded<LastKnown<T>>({
    ...request,
    choice: [doctorId, ...choice],
    when: when && doctorId !== '',
    load: signal => readOrLastKnown(doctorId, section, () => load(signal), signal),
  });
  const staleSince = state.data?.staleSince;
  return {
    ...state,
    data: state.data?.value,
    fromCache: state.fromCache || staleSince !== undefined,
    loadedAt: staleSince ?? state.loadedAt,
  };
}
