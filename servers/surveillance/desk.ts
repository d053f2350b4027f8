import { answer, refuse } from '#servers/kit/answers';
import type { Call } from '#servers/kit/routes';
import { holdsTyped } from '#servers/kit/searchText';
import type { AlertRow } from '#servers/sample/surveillance/alerts';
import type { SurveillancePatient } from '#servers/sample/surveillance/people';
import { addressOf } from '#servers/shared/storage';
import { heardBy, noteHeard } from '#servers/shared/surveillance/heard';
import { programmesOf } from '#servers/shared/surveillance/programmes';
import { surveillance } from '#servers/shared/surveillance/routes';
import { countryOf, facilitiesOf, maySeeAlert } from '#servers/shared/surveillance/scope';

/** What every page of the dashboard has in its header. */
export default surveillance(serve => {
  const openAlerts = (call: Call) => {
    const country = countryOf(call);
    return call
      .table<AlertRow>('alerts')
      .all()
      .filter(alert => alert.countryCode === country && maySeeAlert(call, alert));
  };
  serve('getNotifications', call => {
    const heard = heardBy(call);
    // Each hears of an alert once, also where a colleague in one of its districts has taken it up since.
    const data = openAlerts(call)
      .filter(alert => alert.status !== 'resolved')
      .sort((a, b) => b.createdAt.localeCompare(a.createdAt))
      .map(({ _id, title, description, createdAt }) => ({
        id: _id,
        title,
        message: description,
        createdAt,
        isRead: heard.includes(_id),
      }));
    return answer({ success: true, data, meta: { unreadCount: data.filter(each => !each.isRead).length } });
  });
  serve('markNotificationsRead', call => {
    noteHeard(call, Array.isArray(call.body.ids) ? call.body.ids.map(String) : []);
    return answer({ success: true });
  });
  serve('globalSearch', call => {
    const { q = '' } = call.query;
    const limit = Number(call.query.limit) || 5;
    const has = (...texts: (string | undefined)[]) => texts.some(text => text && holdsTyped(text, q));
    const facilities = facilitiesOf(call, {});
    const places = new Set(facilities.map(each => each._id));
    return {
      patients: call
        .table<SurveillancePatient>('patients')
        .all()
        .filter(each => places.has(each.facilityId) && has(each.patientName, each.veltoId, each.mrn))
        .slice(0, limit)
        .map(({ _id, patientName, type, mrn }) => ({ id: _id, name: patientName, type, mrn })),
      facilities: facilities
        .filter(each => has(each.name))
        .slice(0, limit)
        .map(({ _id, name, facilityType }) => ({ id: _id, name, facilityType })),
      alerts: openAlerts(call)
        .filter(each => has(each.title, each.description))
        .slice(0, limit)
        .map(({ _id, title, status }) => ({ id: _id, title, status })),
      programmes: programmesOf(call)
        .filter(each => has(each.code, each.name))
        .slice(0, limit)
        .map(({ code, name, category }) => ({ id: code, code, name, type: category })),
    };
  });
  serve('getSignedUrl', call => {
    const url = addressOf(call, call.query.key ?? '') ?? refuse(404, 'There is no such picture');
    return { url };
  });
});
