/*
 * Answers what the frame around the dashboard asks for: the notifications, the search across
 * everything, and links to stored pictures. Notifications and search share openAlerts, so neither
 * shows an alert that the other would hide from the same user. What has been read is kept per user
 * in notifications-read and compared with the ids that newsOf gives to the alerts.
 */
import { Answer, answer, refuse } from '#servers/kit/answers';
import type { Call } from '#servers/kit/routes';
import { holdsTyped } from '#servers/kit/searchText';
import type { AlertRow } from '#servers/sample/surveillance/alerts';
import type { SurveillancePatient } from '#servers/sample/surveillance/people';
import { addressOf } from '#servers/shared/storage';
import { newsFor, newsOf } from '#servers/shared/surveillance/heard';
import { passwordReminder } from '#servers/shared/surveillance/policy';
import { programmesOf } from '#servers/shared/surveillance/programmes';
import { surveillance } from '#servers/shared/surveillance/routes';
import { countryOf, facilitiesOf, maySeeAlert } from '#servers/shared/surveillance/scope';

/**
 * One row for each user, stored under the _id of that user. The ids are those handed out by
 * getNotifications, not the _id of an alert.
 */
interface Read {
  ids: string[];
}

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
    const read = call.table<Read>('notifications-read').get(call.user._id)?.ids ?? [];
    // Only an explicit false switches the news off; a user without the setting gets them.
    const news = call.user.notificationsEnabled === false ? [] : newsFor(call, openAlerts(call));
    const data = news.map(alert => ({
      // Read as it was, an outbreak that has doubled is unread again.
      id: newsOf(alert),
      title: alert.title,
      message: alert.description,
      createdAt: alert.createdAt,
      isRead: read.includes(newsOf(alert)),
    }));
    const unreadCount = data.filter(each => !each.isRead).length;
    return new Answer({ success: true, data, meta: { unreadCount } }, 200, passwordReminder(call));
  });
  serve('markNotificationsRead', call => {
    const table = call.table<Read>('notifications-read');
    // Anything but a list counts as an empty one, so such a request succeeds and marks nothing.
    const ids = Array.isArray(call.body.ids) ? call.body.ids.map(String) : [];
    const before = table.get(call.user._id);
    // The set joins old and new ids, so marking something twice leaves it there once. With n1
    // stored, sending n1 and n2 gives n1 and n2.
    if (before) table.update(before._id, { ids: [...new Set([...before.ids, ...ids])] });
    else table.add({ _id: call.user._id, ids });
    return answer({ success: true });
  });
  serve('globalSearch', call => {
    const { q = '' } = call.query;
    // A limit that is missing, zero or not a number becomes 5.
    const limit = Number(call.query.limit) || 5;
    // Fields that are missing or empty are passed over; one matching text is enough.
    const has = (...texts: (string | undefined)[]) => texts.some(text => text && holdsTyped(text, q));
    const facilities = facilitiesOf(call, {});
    const places = new Set(facilities.map(each => each._id));
    // The limit holds for each kind separately: with 5, up to 20 hits come back. It is applied
    // after the filters, so entries out of reach take no place away from others.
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
        .map(({ _id, title, status, description, observedDate }) => ({
          id: _id,
          title,
          status,
          description,
          observedDate,
        })),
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
