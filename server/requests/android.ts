import { Raw, type Handler } from '../answer';

/** The application package for phones, when somebody has put one into the folder of uploads. */
export const application: Handler = ({ name, site }) => {
    const content = name === 'zentabo.apk' ? site.folder.read('upload', name) : null;
    return content ? new Raw('application/vnd.android.package-archive', content) : new Raw('text/plain', '', 404);
};
