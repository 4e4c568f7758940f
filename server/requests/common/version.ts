import type { Handler } from '../../http/answer';
import { SERVER_VERSION } from '../../version';

/** The versions that are served. A lower application version than the published one would force an update. */
export const version: Handler = ({ site, store }) => ({
    server_version: SERVER_VERSION,
    server_restored: store.founded,
    android_version: '0.0.0.0',
    android_url: `${site.root}android/zentabo.apk`,
    android_package: 'zentabo.apk',
    ios_version: '0.0.0.0',
    ios_url: '',
    ios_package: '',
    publish_date: '2026-01-01 00:00:00',
    mode: 'LOCAL',
    server_domain: new URL(site.url).hostname,
    server_database: 'zentabo',
});
