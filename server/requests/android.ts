import { Raw, type Handler } from '../http/answer';

/** The application package for phones, when somebody has put one into the folder of uploads. */
export const application: Handler = ({ name, site }) => {
    const file = name === 'zentabo.apk' ? site.folder.open('upload', name) : null;
    if (!file) return new Raw('text/plain', '', 404);
    const headers = { 'content-length': String(file.size) };
    return new Raw('application/vnd.android.package-archive', file.content, 200, headers);
};
