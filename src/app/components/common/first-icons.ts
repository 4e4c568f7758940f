import alertCircle from '@icons/alert-circle.svg' with { loader: 'text' };
import alertCircleOutline from '@icons/alert-circle-outline.svg' with { loader: 'text' };
import bookOutline from '@icons/book-outline.svg' with { loader: 'text' };
import cameraOutline from '@icons/camera-outline.svg' with { loader: 'text' };
import chatbubbleOutline from '@icons/chatbubble-outline.svg' with { loader: 'text' };
import checkmarkCircle from '@icons/checkmark-circle.svg' with { loader: 'text' };
import chevronForward from '@icons/chevron-forward.svg' with { loader: 'text' };
import closeCircle from '@icons/close-circle.svg' with { loader: 'text' };
import cloudOfflineOutline from '@icons/cloud-offline-outline.svg' with { loader: 'text' };
import compassOutline from '@icons/compass-outline.svg' with { loader: 'text' };
import downloadOutline from '@icons/download-outline.svg' with { loader: 'text' };
import handRightOutline from '@icons/hand-right-outline.svg' with { loader: 'text' };
import homeOutline from '@icons/home-outline.svg' with { loader: 'text' };
import peopleOutline from '@icons/people-outline.svg' with { loader: 'text' };
import receiptOutline from '@icons/receipt-outline.svg' with { loader: 'text' };
import restaurantOutline from '@icons/restaurant-outline.svg' with { loader: 'text' };
import walkOutline from '@icons/walk-outline.svg' with { loader: 'text' };
import { addDrawings } from './drawn-icon';

// One by one: the package of the icons comes only whole, and a guest waits for each byte before the menu.
addDrawings({
    alertCircle,
    alertCircleOutline,
    bookOutline,
    cameraOutline,
    chatbubbleOutline,
    checkmarkCircle,
    chevronForward,
    closeCircle,
    cloudOfflineOutline,
    compassOutline,
    downloadOutline,
    handRightOutline,
    homeOutline,
    peopleOutline,
    receiptOutline,
    restaurantOutline,
    walkOutline,
});

/** The icons that a guest sees first. */
export { UiDrawnIcon } from './drawn-icon';
