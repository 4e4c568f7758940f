import { inject } from '@angular/core';
import { CRC32 } from '@wire/crc32';
import { ErrorCode } from '@wire/errors';
import { firstValueFrom } from 'rxjs';
import { AppConstants } from '../../app-constants';
import { HttpFailure, httpService } from '../common/http-service';
import type { dataService } from '../data-service';
import { takeEarlyAccess } from '../guest/early-access';
import { isServerId } from '../model/base/storage';
import type { Place } from '../model/place';
import type { Ticket } from '../model/ticket';
import { storeService } from '../store-service';
import { AccessMode, Answer, FirstAnswers, syncService } from '../sync-service';
import type { ServiceRequests } from './service-requests';

const LOGIN = 'login/login.php';
const STORED = 'login/stored.php';
const REGISTER = 'login/register.php';
const RECOVER = 'login/recover.php';
const RESEND = 'login/resend.php';
const PASSWORD = 'login/password.php';
const ACCESS = 'guest/access.php';
const LOGOUT = 'login/logout.php';
const AVAILABLE = 'login/available.php';

/** Somebody looks at the form meanwhile. */
const LOGIN_LIMIT_MS = 15_000;
const LOGOUT_LIMIT_MS = 5_000;
const NO_ANSWER: HttpFailure = { status: 0 };

const checksum = (text: string) => CRC32(text).toString(16);

/** Passwords never travel as typed. Older accounts are known by the single form. */
export function _passwordEncode(text: string, singlecrc = false): string {
    return singlecrc ? checksum(text) : checksum(checksum(text));
}

/** Opens a session in each of the ways into the application, and ends it again. */
export class Login {
    private readonly _sync = inject(syncService);
    private readonly _store = inject(storeService);
    private readonly _http = inject(httpService);
    /** The token whose session could not be loaded. */
    private _failed: string | null = null;

    constructor(
        private readonly _data: dataService,
        private readonly _requests: ServiceRequests,
    ) {
        void this._finishLogout();
    }

    /** False when the server refused; rejects when it could not be reached. */
    async DoLogin(username: string, password: string, remember = false, singlecrc = false): Promise<boolean> {
        await this._sync.GetDeviceId();
        // A logout closes the account on the whole device: if the server heard of it later, it would end this login too.
        await this._finishLogout();
        const body = { username, password: _passwordEncode(password, singlecrc) };
        const limited = [true, null, null, null, LOGIN_LIMIT_MS] as const;
        const answer = await this._sync.DoRequest(LOGIN, null, body, ...limited).catch(error => {
            this._requests.LogFailure(LOGIN, error);
            throw error;
        });
        if (answer.errorcode !== ErrorCode.Success) return false;
        void this._store.SetPendingLogout(null);
        const session = String(answer['session']);
        if (!(await this._data.Start(session, this._access))) throw NO_ANSWER;
        if (remember) this._remember(session, username);
        this._protect();
        return true;
    }

    /** Resumes the session that this device keeps under the token. */
    async DoToken(token: string | null | undefined): Promise<boolean> {
        await this._store.SetToken(token || null);
        const record = token ? await this._store.RecoverToken() : null;
        if (!record?.session) return false;
        const access = this._access;
        if (!(await this._data.Start(record.session, access))) {
            this._failed = token!;
            return false;
        }
        const { orderid, placeid } = record;
        if (access === 'DEVRY') {
            if (!isServerId(orderid) || !isServerId(placeid)) return true;
            void this._data.SetTicket(this._data.Recall<Ticket>('TICKET', orderid));
            void this._data.SetPlace(this._data.Recall<Place>('PLACE', placeid));
            return true;
        }
        const place = placeid && (this._data.GetByRef('PLACE', placeid) as Place | null);
        if (place) void this._data.SetPlace(place);
        return true;
    }

    /** Logs in a user who asked to be remembered on this device. */
    async DoStored(): Promise<boolean> {
        const deviceid = await this._sync.GetDeviceId();
        const login = await this._store.GetStoredLogin(deviceid);
        if (!login) return false;
        const { session, username } = login;
        const token = this._data._Token(session, deviceid);
        // Without a network each try takes its time, and the address may have named the same session.
        if (token !== this._failed && (await this.DoToken(token))) return true;
        const answer = await this._requests.AskOrTell(STORED, {
            params: { device: deviceid, session, username },
            limit: LOGIN_LIMIT_MS,
        });
        if (!answer) return false;
        const renewed = String(answer['session']);
        this._remember(renewed, username);
        return this._data.Start(renewed, this._access);
    }

    async DoRecover(username: string): Promise<boolean> {
        return this._isDone(await this._requests.Ask(RECOVER, { params: { username }, limit: LOGIN_LIMIT_MS }));
    }

    async DoRegister(username: string, password: string): Promise<boolean> {
        await this._sync.GetDeviceId();
        const body = { username, password: _passwordEncode(password) };
        const answer = await this._requests.AskOrTell(REGISTER, {
            body,
            limit: LOGIN_LIMIT_MS,
            unreached: '@login_connection_error',
        });
        if (!answer) return false;
        const session = String(answer['session']);
        if (!(await this._data.Start(session, this._access))) return false;
        // Nobody was asked, and who opens a new bar where there is no network could not log in there.
        this._remember(session, username);
        this._protect();
        return true;
    }

    /** Ends the session and starts the application afresh, with or without a network. */
    async DoLogout(): Promise<boolean> {
        if (!this._data.session) return false;
        const { session } = this._sync.Session;
        const isUploaded = await this._sync.UploadChanges();
        await this._store.DelStoredLogin();
        // A request that the server still holds would be answered as that of a session that has expired.
        await this._sync.ResetStage();
        if (session) {
            await this._store.SetPendingLogout(session);
            if (isUploaded) await this._endSession(session);
        }
        await this._data.Stop();
        this._sync.Release();
        return true;
    }

    /** False when the server refused; rejects when it could not be reached. */
    async DoPassword(oldpassword: string, newpassword: string, singlecrc = false): Promise<boolean> {
        const body = { old: _passwordEncode(oldpassword, singlecrc), new: _passwordEncode(newpassword) };
        const isChanged = this._isDone(await this._sync.DoRequest(PASSWORD, null, body));
        if (isChanged) await this._store.DelStoredLogin();
        return isChanged;
    }

    /** Lets in a guest with the code of a table, or with the token of a session that this device still has. */
    async DoAccess(table: string, auth: string, token?: string | null): Promise<boolean> {
        const device = await this._sync.GetDeviceId();
        if (token) {
            await this._store.SetToken(token);
            const record = await this._store.RecoverToken();
            if (record?.session && (await this._data.Start(record.session, 'GUEST'))) return true;
        }
        const early = await takeEarlyAccess(device, table, auth);
        const answer = early ?? (await this._requests.Ask(ACCESS, { body: { auth, table }, limit: LOGIN_LIMIT_MS }));
        if (!this._isDone(answer)) return false;
        const session = String(answer!['session']);
        if (early) this._sync.Expect({ session, answers: (early['first'] ?? {}) as FirstAnswers['answers'] });
        return this._data.Start(session, 'GUEST');
    }

    async DoActivate(username: string): Promise<boolean> {
        return this._isDone(
            await this._requests.Ask(RESEND, {
                params: { username },
                limit: LOGIN_LIMIT_MS,
                unreached: '@login_connection_error',
            }),
        );
    }

    /** Whether a user name is free: null when the server could not be asked. */
    async Available(username: string): Promise<boolean | null> {
        try {
            return this._isDone(await this._sync.DoRequest(AVAILABLE, { username })) || null;
        } catch (error) {
            // The server's answer for a name that is taken is a bare `false`.
            return error === 'no response' ? false : null;
        }
    }

    private get _access(): AccessMode {
        return this._sync.Access === 'DEVRY' ? 'DEVRY' : 'LOGIN';
    }

    private _remember(session: string, username: string): void {
        this._store.SetStoredLogin({ deviceid: this._sync.Session.device, session, username });
    }

    /** What staff sell without a network lies on this device alone. */
    private _protect(): void {
        if (this._access === 'LOGIN') void this._store.Protect();
    }

    private _isDone(answer: Answer | null): boolean {
        return answer?.errorcode === ErrorCode.Success;
    }

    /** A logout without a network has left its session open on the server. */
    private async _finishLogout(): Promise<void> {
        const session = await this._store.GetPendingLogout();
        if (session) await this._endSession(session);
    }

    /** Names the session itself: the common query names the one that runs now, or none. */
    private async _endSession(session: string): Promise<void> {
        const device = await this._sync.GetDeviceId();
        const query = new URLSearchParams({ device, session, lang: 'ES' });
        const address = `${AppConstants.baseURL}${LOGOUT}?${query}`;
        try {
            await firstValueFrom(this._http.get(address, true, null, null, LOGOUT_LIMIT_MS));
            await this._store.SetPendingLogout(null);
        } catch (error) {
            this._requests.LogFailure(LOGOUT, error);
        }
    }
}
