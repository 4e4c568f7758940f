import { APPLICATION_VERSION, TICKETBAI_SANDBOX } from '@wire/ticketbai';
import { version } from '../../package.json';

export interface BuildSettings {
    production: boolean;
    build: string;
    appVersion: string;
    appProt: string;
    appPath: string;
    appDomain: string;
    appPort: number | null;
    appRoute: string;
    wwwProt: string;
    wwwPath: string;
    wwwDomain: string;
    wwwPort: number | null;
    wwwRoute: string;
    homeRoute: string;
    paypal_sandbox: boolean;
    ticketsii_sandbox: boolean;
    ticketbai_sandbox: boolean;
}

/**
 * The application and its REST server stand at the address that the page came from, so that one build serves every
 * deployment. A build with a server elsewhere writes its own addresses here.
 */
const page = globalThis.location ?? new URL('http://localhost/');
const scheme = page.protocol.replace(':', '');
const port = page.port ? Number(page.port) : null;

export const productionSettings: BuildSettings = {
    production: true,
    build: version,
    appVersion: APPLICATION_VERSION,
    appProt: scheme,
    appPath: '',
    appDomain: page.hostname,
    appPort: port,
    appRoute: '/zbo-webapp/',
    wwwProt: scheme,
    wwwPath: '',
    wwwDomain: page.hostname,
    wwwPort: port,
    wwwRoute: '/zbo-server/',
    homeRoute: '/zbo-home/',
    paypal_sandbox: false,
    ticketsii_sandbox: true,
    ticketbai_sandbox: TICKETBAI_SANDBOX,
};
