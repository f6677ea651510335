import { httpGetCycleMeetList, httpGetOrderMeetList, withSaved } from '../../api/reservations';
import { PagedList } from '../../core/PagedList';

/** What the person has planned; of a series its next meeting. */
export const plannedMeetings = () =>
  new PagedList({
    load: httpGetOrderMeetList,
    rowsOf: ({ data = [] }) => withSaved(data.flatMap(({ list = [] }) => list)),
    pagesOf: ({ page }) => page?.page_count,
    keyOf: ({ reserve_id, uuid }) => reserve_id || uuid,
  });

/** The meetings of a series that are still to come. */
export const meetingsOfSeries = (cycle_id: string | undefined) =>
  new PagedList({
    load: (page) => httpGetCycleMeetList({ cycle_id, page }),
    rowsOf: (orders) => orders,
    keyOf: ({ reserve_id }) => reserve_id,
  });
